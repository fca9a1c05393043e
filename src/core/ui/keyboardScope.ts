const typing =
  'input:not([type=checkbox], [type=radio], [type=range], [type=button]), textarea, select, [contenteditable]:not([contenteditable=false])'

/** Whether keys pressed there belong to what is being typed. */
export const isEditable = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(typing) !== null

/** Whether a dialog, menu, popover or list of options has the keyboard. */
export const isOverlayOpen = (): boolean =>
  document.querySelector('[data-overlay][data-open], [role=dialog], [role=alertdialog]') !== null
