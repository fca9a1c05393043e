import type { ReactNode } from 'react'

export type Fact = readonly [label: string, value: ReactNode]

/** What is known of a record, in a row above its lines. A fact without a value is left out. */
export const Facts = ({ facts }: { facts: readonly (Fact | false | undefined)[] }) => (
  <dl className="flex shrink-0 flex-wrap gap-x-10 gap-y-3 [&_dt]:text-muted-foreground [&_dt]:text-xs">
    {facts.map((fact) => {
      const [label, value] = fact || []
      return (
        value && (
          <div key={label} className="min-w-0">
            <dt>{label}</dt>
            <dd className="wrap-anywhere whitespace-pre-line">{value}</dd>
          </div>
        )
      )
    })}
  </dl>
)
