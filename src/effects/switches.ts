// Effects that can be turned off, in the page's address and by a button.

/** False when the address gives this parameter the value 0. */
export function switchedOn(parameter: string): boolean {
  return typeof location === 'undefined' || new URLSearchParams(location.search).get(parameter) !== '0'
}

export function bindSwitch(
  button: HTMLElement | null | undefined,
  label: string,
  settings: { on: boolean },
): void {
  if (!button) return
  const show = () => {
    button.textContent = `${label} : ${settings.on ? 'oui' : 'non'}`
    button.classList.toggle('on', settings.on)
  }
  button.hidden = false
  button.addEventListener('click', () => {
    settings.on = !settings.on
    show()
  })
  show()
}
