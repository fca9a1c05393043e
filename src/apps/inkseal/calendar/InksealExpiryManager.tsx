import { Archive, CircleCheck, Clock, FileText, TriangleAlert } from 'lucide-react'
import { useMemo, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'
import { writeDay } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { localToday } from '#lib/day.ts'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { useInksealDocuments } from '../records/documents.ts'
import { ExpiryAlertsDialog } from './ExpiryAlertsDialog.tsx'
import { ExpiryConfigDialog } from './ExpiryConfigDialog.tsx'
import { ExpiryPresetCard, HealthScoreBadge } from './ExpiryPresetCard.tsx'
import {
  comingDays,
  EXPIRY_PRESETS,
  type ExpiryPreset,
  type LifecycleState,
  toHealthRecord,
} from './lifecycle.ts'

const DOCUMENT_LIFECYCLE_STATES: readonly {
  key: LifecycleState
  label: string
  icon: Icon
  ink: string
}[] = [
  { key: 'draft', label: 'Draft', icon: FileText, ink: 'text-muted-foreground' },
  { key: 'active', label: 'Active', icon: CircleCheck, ink: 'text-success' },
  { key: 'expiring', label: 'Expiring', icon: Clock, ink: 'text-warning' },
  { key: 'expired', label: 'Expired', icon: TriangleAlert, ink: 'text-destructive' },
  { key: 'archived', label: 'Archived', icon: Archive, ink: 'text-muted-foreground' },
]

/** Which agreements run out of time, and when. */
export default function InksealExpiryManager() {
  const { currentWorkspace } = useWorkspace()
  const { documents, query } = useInksealDocuments(currentWorkspace?.id)
  const { showAgreement } = useAgreementPlaces()
  const [state, setState] = useState<LifecycleState>('expiring')
  const [opened, setOpened] = useState<{ about: 'alerts' | 'config'; preset: ExpiryPreset }>()
  const records = useMemo(() => {
    const now = new Date()
    return documents.map((document) => toHealthRecord(document, now))
  }, [documents])
  const shown = records
    .filter((record) => record.state === state)
    // What ends first comes first; what is over stands as the agreements do.
    .sort((a, b) =>
      state === 'expiring' ? (a.expiresOn ?? '').localeCompare(b.expiresOn ?? '') : 0,
    )
  const open = records.filter(
    (record) =>
      ['active', 'expiring'].includes(record.state) &&
      record.retentionPolicy === opened?.preset.key,
  )

  return (
    <QueryView query={query} isEmpty={() => false} failure="The agreements could not be loaded.">
      {() => (
        <div className="flex flex-col gap-7">
          <div className="grid grid-cols-5 gap-3 max-sm:grid-cols-2">
            {DOCUMENT_LIFECYCLE_STATES.map(({ key, label, icon: StateIcon, ink }) => (
              <button
                key={key}
                type="button"
                aria-pressed={key === state}
                onClick={() => setState(key)}
                className={cn(
                  'flex items-center gap-3 rounded-lg border bg-card p-3 text-left transition-colors hover:border-muted-foreground',
                  key === state && 'border-primary',
                )}
              >
                <span className={ink}>
                  <StateIcon aria-hidden className="size-4.5" />
                </span>
                <span>
                  <span className="block font-semibold text-lg tabular-nums leading-tight">
                    {records.filter((record) => record.state === key).length}
                  </span>
                  <span className="text-muted-foreground text-xs">{label}</span>
                </span>
              </button>
            ))}
          </div>

          <Section title={DOCUMENT_LIFECYCLE_STATES.find(({ key }) => key === state)!.label}>
            {shown.length === 0 ? (
              <p className="text-muted-foreground">No agreement is here at the moment.</p>
            ) : (
              <ul className="max-h-72 divide-y overflow-y-auto rounded-lg border bg-card">
                {shown.map(({ id, title, expiresOn, healthScore }) => (
                  <li key={id}>
                    <button
                      type="button"
                      onClick={() => showAgreement(id)}
                      className="flex min-h-9 w-full items-center gap-4 px-3 text-left hover:bg-muted"
                    >
                      <span className="min-w-0 flex-1 truncate">{title}</span>
                      <span className="text-muted-foreground text-xs tabular-nums">
                        {expiresOn ?? 'No end'}
                      </span>
                      <HealthScoreBadge score={healthScore} />
                    </button>
                  </li>
                ))}
              </ul>
            )}
          </Section>

          <Section title="The next 28 days">
            <ol className="grid grid-cols-[repeat(28,minmax(0,1fr))] gap-1 max-md:grid-cols-7">
              {comingDays(records, localToday()).map(({ number, day, due }) => (
                <li key={day}>
                  <Tooltip
                    content={`${day}: ${due.map(({ title }) => title).join(', ') || 'nothing ends'}`}
                  >
                    <button
                      type="button"
                      aria-label={`${writeDay(day)}: ${due.length} agreements end`}
                      disabled={due.length === 0}
                      onClick={() => due[0] && showAgreement(due[0].id)}
                      className={cn(
                        'flex h-11 w-full flex-col items-center justify-center rounded-sm text-2xs tabular-nums',
                        due.length > 0
                          ? 'bg-warning-tint font-semibold text-warning'
                          : 'bg-accent text-muted-foreground',
                      )}
                    >
                      {number}
                      {due.length > 0 && <span>{due.length}</span>}
                    </button>
                  </Tooltip>
                </li>
              ))}
            </ol>
          </Section>

          <Section title="Time to sign">
            <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-3">
              {EXPIRY_PRESETS.map((preset) => (
                <ExpiryPresetCard
                  key={preset.key}
                  preset={preset}
                  records={records}
                  onAlerts={() => setOpened({ about: 'alerts', preset })}
                  onConfig={() => setOpened({ about: 'config', preset })}
                />
              ))}
            </div>
          </Section>
          {opened?.about === 'alerts' && (
            <ExpiryAlertsDialog
              title={opened.preset.label}
              records={open}
              onClose={() => setOpened(undefined)}
            />
          )}
          {opened?.about === 'config' && (
            <ExpiryConfigDialog
              title={opened.preset.label}
              records={open}
              onClose={() => setOpened(undefined)}
            />
          )}
        </div>
      )}
    </QueryView>
  )
}
