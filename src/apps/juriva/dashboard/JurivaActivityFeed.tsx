/*
 * Shows the acts of the practice as a feed that can be filtered by category and text. `useActs`
 * supplies the loaded acts and `listActivity` narrows them in memory, so the filters reach only
 * what has been loaded, and "Show earlier" widens that. Each row takes its icon from the act's
 * entity and links to the act's place if it has one.
 */
import { SearchX, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { auditEntities } from '../audit/auditLooks.ts'
import { useJuriva } from '../parts/useJuriva.ts'
import { useActs } from '../records/acts.ts'
import { sampleActivity } from '../records/samples/acts.ts'
import { listActivity } from './listActivity.ts'

/**
 * The first text of each pair is the category handed to `listActivity`, the second is the label on
 * the button. They may differ: 'user' is shown as "Communication".
 */
const filters = [
  ['all', 'All'],
  ['document', 'Documents'],
  ['matter', 'Matters'],
  ['billing', 'Billing'],
  ['ai', 'AI'],
  ['compliance', 'Compliance'],
  ['user', 'Communication'],
  ['system', 'System'],
] as const

interface JurivaActivityFeedProps {
  /** Without the tools above it. */
  compact?: boolean
  /**
   * Caps the rows after filtering and also decides on "Show earlier". With a cap of 10, the button
   * goes once 10 rows are shown but stays at 4, as earlier acts may still fill the list. Without a
   * cap it stays for as long as `readOn` is there.
   */
  maxItems?: number
}

/** What happened in the practice, the latest first. */
export function JurivaActivityFeed({ compact = false, maxItems }: JurivaActivityFeedProps) {
  const { scopeId } = useJuriva()
  const { open } = useFrame()
  // In compact mode the controls are not drawn, so category and text keep these starting values
  // and nothing is filtered out.
  const [category, setCategory] = useState('all')
  const [text, setText] = useState('')
  const { query, readOn } = useActs(scopeId, sampleActivity)
  // Taken once per render, so that all rows measure their age from the same moment.
  const now = new Date()
  // Stays undefined until acts are loaded, which keeps "not loaded yet" apart from a filter that
  // finds nothing.
  const shown = query.data && listActivity(query.data, { category, text, maxItems })
  return (
    <>
      {!compact && (
        <div className="mb-3 flex flex-wrap items-center gap-2">
          <SearchField label="Filter activity..." value={text} onValueChange={setText} />
          {filters.map(([value, label]) => (
            <button
              key={value}
              type="button"
              aria-pressed={category === value}
              onClick={() => setCategory(value)}
              className={cn(
                'h-7 rounded-full border px-3 text-xs',
                category === value
                  ? 'border-primary bg-primary-tint text-primary'
                  : 'hover:bg-accent',
              )}
            >
              {label}
            </button>
          ))}
        </div>
      )}
      <QueryView
        query={{ ...query, data: shown }}
        failure="The activity could not be loaded."
        empty={<EmptyState icon={SearchX} title="No activity found" />}
      >
        {(acts) => (
          <ol className="flex flex-col gap-1">
            {acts.map((act, n) => {
              // Each entity that an act can carry needs an entry in `auditEntities`, since
              // destructuring undefined would throw.
              const { icon: Icon, tile } = auditEntities[act.entity]
              // An act without a place shows its target as plain text and not as a button. Below,
              // the rows rise one after another: row index 3 waits 90 ms, while index 10 and later
              // all wait 300 ms, so a long list does not trail on.
              const { place } = act
              return (
                <li
                  key={act.id}
                  style={{ animationDelay: `${Math.min(n, 10) * 30}ms` }}
                  className={cn(
                    'flex animate-rise gap-3 rounded-md px-2 py-2',
                    act.severity !== 'info' && 'bg-warning-tint/50',
                  )}
                >
                  <span className={cn('grid size-7 shrink-0 place-items-center rounded-md', tile)}>
                    <Icon aria-hidden className="size-3.5" />
                  </span>
                  <div className="min-w-0 flex-1">
                    <p className="truncate">
                      <span className="font-medium">{act.action}</span>{' '}
                      {place ? (
                        <button
                          type="button"
                          className="text-muted-foreground hover:underline"
                          onClick={() => open(place)}
                        >
                          {act.target}
                        </button>
                      ) : (
                        <span className="text-muted-foreground">{act.target}</span>
                      )}
                    </p>
                    {act.detail && (
                      <p className="truncate text-muted-foreground text-xs">{act.detail}</p>
                    )}
                    <p className="mt-0.5 flex items-center gap-1.5 text-muted-foreground text-xs">
                      <Avatar name={act.user} className="size-4" />
                      {act.user} · {timeAgo(act.at, now)}
                      {act.severity !== 'info' && (
                        <TriangleAlert aria-label="Important" className="size-3 text-warning" />
                      )}
                    </p>
                  </div>
                </li>
              )
            })}
          </ol>
        )}
      </QueryView>
      {readOn && shown && shown.length < (maxItems ?? Infinity) && (
        <Button variant="ghost" size="sm" className="self-center" onClick={readOn}>
          Show earlier
        </Button>
      )}
    </>
  )
}
