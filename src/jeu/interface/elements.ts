// The few kinds of element that every screen of the game is made of. Texts enter the page as text.

export function makeElement<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  className?: string | null,
  text?: string | null,
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag)
  if (className) element.className = className
  if (text != null) element.textContent = text
  return element
}

/** A `div` around these. */
export function bloc(className: string, ...children: (Node | string)[]): HTMLDivElement {
  const element = makeElement('div', className)
  element.append(...children)
  return element
}

export function touche(label: string, action: () => void, className?: string): HTMLButtonElement {
  const button = makeElement('button', className, label)
  button.type = 'button'
  button.addEventListener('click', action)
  return button
}

/** A button of a `grille`, with a smaller second line. */
export function fiche([titre, detail]: [string, string], action: () => void): HTMLButtonElement {
  const button = touche(titre, action, 'case')
  button.append(makeElement('small', null, detail))
  return button
}

const ENTITES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

export const escapeHtml = (text: string) => text.replace(/[&<>"]/g, signe => ENTITES[signe])

export function libererSouris(): void {
  if (document.pointerLockElement) document.exitPointerLock()
}
