// The page's clock, for whatever moves by itself on the graphics card and for the lights that keep time with it.

/** Seconds, as a uniform. Stands still until somebody calls `runFlameClock`. */
export const flameTime = { value: 0 }

let running = false

export function runFlameClock(): typeof flameTime {
  if (!running && typeof requestAnimationFrame === 'function') tick()
  return flameTime
}

function tick(): void {
  running = true
  flameTime.value = performance.now() / 1000
  requestAnimationFrame(tick)
}
