const stops = 'a[href], button, input, select, textarea, [tabindex], [contenteditable=true]'

/** The control before or after a field, as Tab finds it when nothing inside `skipped` takes the focus. */
export function stopBeside(
  field: HTMLElement,
  skipped: HTMLElement,
  by: -1 | 1,
): HTMLElement | undefined {
  const all = [...document.querySelectorAll<HTMLElement>(stops)].filter(
    (each) =>
      each.tabIndex >= 0 &&
      !each.matches(':disabled') &&
      !skipped.contains(each) &&
      each.checkVisibility({ visibilityProperty: true }),
  )
  return all[all.indexOf(field) + by]
}
