/** The look of what opens beside its trigger: menus, lists of options, popovers. */
export const popupClass =
  'origin-(--transform-origin) rounded-lg border bg-popover text-foreground text-sm shadow-popover outline-none transition-[opacity,scale] duration-120 data-ending-style:scale-98 data-starting-style:scale-98 data-instant:duration-0 data-ending-style:opacity-0 data-starting-style:opacity-0'

export const optionClass =
  'relative flex min-h-8 cursor-default select-none items-center gap-2 rounded-md px-2 py-1 outline-none data-disabled:opacity-50 data-highlighted:bg-accent [&_svg:not([class*=size-])]:size-4 [&_svg]:shrink-0'

export const optionLabelClass = 'px-2 pt-2 pb-1 font-medium text-muted-foreground text-xs'
