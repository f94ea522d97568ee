// The validator ships no types. A severity of 0 is an error.
declare module 'gltf-validator' {
  export function validateBytes(octets: Uint8Array): Promise<{ issues: { messages: { severity: number }[] } }>
}
