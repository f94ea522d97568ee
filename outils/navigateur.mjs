// How the browser is started that takes pictures and runs tests.

/** Milliseconds. Only what hangs takes that long, however busy the machine: speed is the benchmarks' business. */
export const PATIENCE = 600_000

/** WebGL 2 in software: the same picture on every machine, with or without a graphics card. */
export const ARGUMENTS_NAVIGATEUR = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--ignore-gpu-blocklist',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
]
