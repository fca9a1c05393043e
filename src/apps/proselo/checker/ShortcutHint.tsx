import { Fragment } from 'react'

/** One shortcut: its keys, and what they do. */
export const ShortcutHint = ({ keys, action }: { keys: readonly string[]; action: string }) => (
  <span className="inline-flex items-center gap-1 text-muted-foreground text-xs">
    {keys.map((key, i) => (
      <Fragment key={key}>
        {i > 0 && '+'}
        <kbd className="rounded-sm bg-muted px-1 font-sans text-2xs ring-1 ring-border ring-inset">
          {key}
        </kbd>
      </Fragment>
    ))}
    <span className="ml-0.5">{action}</span>
  </span>
)
