/** The shared look of everything that holds a value: text fields, selects, pickers. */
export const controlClass =
  'w-full rounded-md border border-input bg-field text-sm text-foreground transition-colors hover:border-muted-foreground focus-visible:border-ring focus-visible:outline-1 focus-visible:outline-ring focus-visible:outline-offset-0 data-invalid:border-destructive data-invalid:focus-visible:outline-destructive data-disabled:cursor-default data-disabled:opacity-50 data-disabled:hover:border-input'

/** The same for a box around several parts, one of which has the focus. */
export const controlBoxClass =
  'w-full rounded-md border border-input bg-field text-sm text-foreground transition-colors hover:border-muted-foreground has-focus-visible:border-ring has-focus-visible:outline-1 has-focus-visible:outline-ring has-data-invalid:border-destructive has-data-invalid:outline-destructive has-data-disabled:opacity-50 has-data-disabled:hover:border-input'
