export const historyShortcut = '⌘⇧O'
export const switcherShortcut = '⌘⇧K'
