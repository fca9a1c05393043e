/**
 * Goes to the first field below `root` whose text can't be read, such as an amount that may mean two things,
 * and has it say why. For screens that save without a `Form`: there, such a field would count as an empty one.
 */
export function goToUnreadField(root: HTMLElement | null): boolean {
  const field = root?.querySelector<HTMLInputElement>('input:invalid')
  if (!field) return false
  // A field speaks up when it is left.
  field.blur()
  field.focus()
  return true
}
