import type { ReactNode } from 'react'

/** What is known of a record; what isn't is left out. */
export const Facts = ({ facts }: { facts: readonly (readonly [string, ReactNode])[] }) => (
  <dl className="grid grid-cols-[8rem_1fr] gap-x-3 gap-y-1.5">
    {facts.map(
      ([label, value]) =>
        value !== undefined &&
        value !== '' && (
          <div key={label} className="contents">
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="wrap-anywhere min-w-0 tabular-nums">{value}</dd>
          </div>
        ),
    )}
  </dl>
)
