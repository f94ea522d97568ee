// Hands a file to the browser's downloads.

/** `lifetime`: milliseconds for which the browser may still read the data. */
export function downloadBlob(blob: Blob, name: string, lifetime = 4000): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = name
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(link.href), lifetime)
}
