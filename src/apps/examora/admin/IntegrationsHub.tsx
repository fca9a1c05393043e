/*
 * Shows what the assessments are connected to, as cards that can be narrowed by kind, with the
 * webhook settings below where they apply. The cards come from a fixed list, and the chosen chip
 * is the only state held here. Five of the six cards always say that they are connected, while the
 * state of the mail card comes from a query for the mail server's status. A kind without a card of
 * its own gets a hint that leads over to the webhooks.
 */
import { useQuery } from '@tanstack/react-query'
import { Bell, Briefcase, CalendarDays, type LucideIcon, Mail, Table2, Users } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import WebhookSettings from '../integrations/WebhookSettings.tsx'
import { HueChip } from '../parts/chips.tsx'
import { FilterChips } from '../parts/FilterChips.tsx'
import { mailStatus } from '../records/mailStatus.ts'

/**
 * The keys are the one source of the kinds: the type, the filter chips in this order and the
 * coloured chip on each card all follow from them.
 */
const kinds = {
  ats: { label: 'ATS', color: '#3b82f6' },
  hris: { label: 'HRIS', color: '#a855f7' },
  messaging: { label: 'Messaging', color: '#10b981' },
  calendar: { label: 'Calendar', color: '#f97316' },
  storage: { label: 'Storage', color: '#06b6d4' },
  analytics: { label: 'Analytics', color: '#ec4899' },
  webhook: { label: 'Webhooks', color: '#6366f1' },
}
type Kind = keyof typeof kinds

/**
 * No entry has the kind storage or webhook, so these two filters find no card. An entry without a
 * place gets no button to open it. The name serves as the React key, so it has to stay unique.
 */
const own: {
  name: string
  kind: Kind
  description: string
  icon: LucideIcon
  /** Where it is looked after. */
  place?: string
}[] = [
  {
    name: 'Applicants at Crewden',
    kind: 'ats',
    description: 'Found by their addresses when somebody is hired',
    icon: Briefcase,
  },
  {
    name: 'Crewden',
    kind: 'hris',
    description: 'Whoever is hired goes there with what is known of them',
    icon: Users,
  },
  {
    name: 'Mail',
    kind: 'messaging',
    description: 'Invitations go by the mail server of this system',
    icon: Mail,
    place: 'communications',
  },
  {
    name: 'Notices',
    kind: 'messaging',
    description: 'Results stand behind the bell of whoever invited',
    icon: Bell,
  },
  {
    name: 'Assessment calendar',
    kind: 'calendar',
    description: 'Invitations, ends and results by the day',
    icon: CalendarDays,
    place: 'calendar',
  },
  {
    name: 'Reports',
    kind: 'analytics',
    description: 'Candidates and results as figures, or as a file for a spreadsheet',
    icon: Table2,
    place: 'report-builder',
  },
]

/**
 * The keys have to match the statuses that the mail query gives, because its answer is only cast
 * to them and then looked up here. A new status there needs an entry here as well.
 */
const states = {
  connected: { tone: 'success', label: 'Connected' },
  failing: { tone: 'destructive', label: 'Doesn’t answer' },
  missing: { tone: 'warning', label: 'Not set up' },
} as const

/**
 * Object.entries gives its keys as plain strings, hence the cast back to Kind.
 */
const filters: { value: Kind | 'all'; label: string }[] = [
  { value: 'all', label: 'All' },
  ...Object.entries(kinds).map(([value, { label }]) => ({ value: value as Kind, label })),
]

/** What the assessments work with: the suite's own apps, and any other system by webhooks. */
export default function IntegrationsHub() {
  const { open } = useFrame()
  const [chosen, setChosen] = useState<Kind | 'all'>('all')
  // Undefined until the query has an answer, and the mail card then shows its usual description
  // without any badge.
  const mail = useQuery(mailStatus).data?.status as keyof typeof states | undefined
  // With messaging chosen this keeps Mail and Notices, with storage nothing, and with all the
  // whole list.
  const shown = own.filter(({ kind }) => chosen === 'all' || kind === chosen)
  // Three cases follow from the choice. With hris there is only its card; with storage there is
  // the hint and the webhook settings; with webhook there are the settings alone. The hint may
  // cast the choice to Kind, because all always leaves cards to show and never gets there.
  return (
    <>
      <FilterChips label="Kind" options={filters} value={chosen} onValueChange={setChosen} />
      {shown.length > 0 && (
        <div className="@container">
          <div className="grid @2xl:grid-cols-2 gap-3">
            {shown.map(({ name, kind, description, icon: Mark, place }) => {
              // Mail is recognised by its name, so renaming that entry in the list without
              // changing this line would make it read as connected whatever the server says.
              const state = name === 'Mail' ? mail : 'connected'
              return (
                <Card key={name} className="flex items-center gap-4">
                  <Mark aria-hidden className="size-5 shrink-0 text-primary" />
                  <span className="min-w-0 flex-1">
                    <span className="flex flex-wrap items-center gap-2">
                      <span className="font-medium">{name}</span>
                      <HueChip color={kinds[kind].color}>{kinds[kind].label}</HueChip>
                      {state && (
                        <StatusBadge tone={states[state].tone}>{states[state].label}</StatusBadge>
                      )}
                    </span>
                    <span className="block text-muted-foreground">
                      {state === 'missing' || state === 'failing'
                        ? 'Letters wait until whoever runs this server has seen to its mail server'
                        : description}
                    </span>
                  </span>
                  {place && (
                    <Button size="sm" variant="outline" onClick={() => open(place)}>
                      Open
                    </Button>
                  )}
                </Card>
              )
            })}
          </div>
        </div>
      )}
      {shown.length === 0 && chosen !== 'webhook' && (
        <EmptyHint
          icon={Table2}
          title={`No ${kinds[chosen as Kind].label.toLowerCase()} of its own`}
          hint="Any other system can be reached by a webhook."
        />
      )}
      {(chosen === 'all' || chosen === 'webhook' || shown.length === 0) && <WebhookSettings />}
    </>
  )
}
