export const backdropClass =
  'fixed inset-0 z-50 bg-overlay transition-opacity duration-150 data-ending-style:opacity-0 data-starting-style:opacity-0'

export const viewportClass = 'fixed inset-0 z-50 flex items-center justify-center p-6 max-sm:p-3'

export const panelClass =
  'relative flex max-h-full w-full flex-col rounded-xl border bg-popover text-foreground shadow-dialog transition-[opacity,scale] duration-150 ease-out focus-visible:outline-none data-ending-style:scale-98 data-starting-style:scale-98 data-ending-style:opacity-0 data-starting-style:opacity-0 after:pointer-events-none after:absolute after:-inset-px after:rounded-[inherit] after:bg-overlay after:opacity-0 after:transition-opacity data-nested-dialog-open:after:opacity-100'
