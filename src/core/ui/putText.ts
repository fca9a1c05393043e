export type TextField = HTMLTextAreaElement | HTMLInputElement

interface TextPlace {
  from: number
  to: number
}

/** Where somebody writes in a field, or wrote last. */
const cursorIn = (field: TextField): TextPlace => ({
  from: field.selectionStart ?? field.value.length,
  to: field.selectionEnd ?? field.value.length,
})

/** Puts words into a field as if they were typed there, so that Ctrl+Z takes them back. */
export function putText(field: TextField, text: string, { from, to } = cursorIn(field)): void {
  field.focus()
  field.setSelectionRange(from, to)
  // The only way by which a browser remembers the step. It is called outdated, and nothing has taken its place.
  if (document.execCommand?.('insertText', false, text)) return
  field.setRangeText(text, from, to, 'end')
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/** Puts a prepared text where somebody writes, on a line of its own unless a space stands before it. */
export function putAtCursor(field: TextField, text: string): void {
  const place = cursorIn(field)
  const before = field.value.slice(0, place.from)
  putText(field, (before && !/\s$/.test(before) ? '\n' : '') + text, place)
}
