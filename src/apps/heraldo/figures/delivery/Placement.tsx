/*
 * Records where test mails landed at each mailbox provider and sums the results up. The tests of
 * the workspace are read once and used twice: placementSummary turns them into rates and totals
 * for each provider, and the cards count the same rows again by landing place. Below them, a
 * register lists the tests and takes new ones, with the workspace's campaigns as choices. Figures
 * and cards need at least one test, while the advice only waits for the tests to load.
 */
import { Inbox } from 'lucide-react'
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { StackedBar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted } from '#core/ui/notation.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { campaigns } from '../../records/campaigns.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { inboxPlacementInsights, mailboxProviders, placementSummary } from './deliveryRules.ts'
import { type PlacementRow, placementTests as tests } from './placementTests.ts'

/**
 * Serves both as the choices of the form field and as the segments of each provider's bar, so the
 * order here is the order in both. The tone also becomes a color in the bar through var(--tone),
 * which means it has to be the name of a CSS variable as well. Spam and missing share one color
 * there and differ only by label.
 */
const placements = [
  { value: 'inbox', label: 'Inbox', tone: 'success' },
  { value: 'promotions', label: 'Promotions', tone: 'warning' },
  { value: 'spam', label: 'Spam', tone: 'destructive' },
  { value: 'missing', label: 'Never arrived', tone: 'destructive' },
] as const

/**
 * A function and not a constant, because the campaign choices belong to the workspace and are
 * known only once its campaigns are read. The other fields are the same for every workspace. An
 * initial value has to be one of the field's own choice values, as inbox is for the landing place.
 */
const registerWith = (choices: { value: string; label: string }[]) =>
  defineRegister<PlacementRow>({
    id: 'placement',
    noun: 'test',
    icon: Inbox,
    hint: 'Send a test to a mailbox of your own at each provider, and note where it landed.',
    records: tests,
    fields: [
      {
        key: 'provider',
        label: 'Mailbox at',
        kind: 'choice',
        choices: mailboxProviders,
        initial: 'gmail',
        width: 130,
      },
      {
        key: 'placement',
        label: 'Landed in',
        kind: 'choice',
        choices: placements,
        initial: 'inbox',
        width: 130,
      },
      {
        key: 'auth_passed',
        label: 'Authentication passed',
        kind: 'flag',
        initial: true,
        width: 170,
        cell: ({ auth_passed }) => (auth_passed ? 'Yes' : 'No'),
      },
      { key: 'campaign_id', label: 'Campaign', kind: 'choice', choices, width: 180 },
      { key: 'notes', label: 'Notes', kind: 'long' },
      { key: 'tested_at', label: 'When', kind: 'moment', form: false, width: 170 },
    ],
  })

/** Where test mails land at the large providers. */
export default function Placement() {
  const { workspaceId, canEdit } = useMarketing()
  const { rows, query } = tests.useList(workspaceId)
  const { rows: all } = campaigns.useList(workspaceId)
  // Builds the definition anew only when the campaign list changes. Without the memo, RegisterView
  // would be handed a new register object on each render.
  const register = useMemo(
    () => registerWith(all.map(({ id, name }) => ({ value: id, label: name }))),
    [all],
  )
  // Computed on every render, also before the tests have arrived. The checks on query.data below
  // keep figures and advice from being shown for tests that haven't loaded yet.
  const summary = placementSummary(rows)
  const rate = (value: number) => (summary.total ? `${value}%` : '—')
  // Three of the figures are shares in percent, but the one for mail that never arrived is a plain
  // number of tests. Providers without a test get no card. In a card, each segment is the number
  // of tests matching both provider and place: of five tests with three in the inbox, one in spam
  // and one missing, the parts are 3, 0, 1 and 1.
  return (
    <>
      {query.data && summary.total > 0 && (
        <>
          <FigureRow>
            <Figure
              label="Inbox"
              value={rate(summary.inboxRate)}
              detail={counted(summary.total, 'test')}
            />
            <Figure label="Promotions" value={rate(summary.promoRate)} />
            <Figure label="Spam" value={rate(summary.spamRate)} />
            <Figure label="Never arrived" value={summary.missingCount} />
          </FigureRow>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,14rem),1fr))] gap-3">
            {summary.providers
              .filter(({ total }) => total > 0)
              .map(({ value, label, total }) => (
                <li key={value}>
                  <Card>
                    <p className="mb-2 flex justify-between">
                      {label}{' '}
                      <span className="text-muted-foreground text-xs">
                        {counted(total, 'test')}
                      </span>
                    </p>
                    <StackedBar
                      label={`Where mails land at ${label}`}
                      parts={placements.map((place) => ({
                        id: place.value,
                        label: place.label,
                        color: `var(--${place.tone})`,
                        value: rows.filter(
                          (test) => test.provider === value && test.placement === place.value,
                        ).length,
                      }))}
                    />
                  </Card>
                </li>
              ))}
          </ul>
        </>
      )}
      {query.data && <AdviceList advice={inboxPlacementInsights(summary)} />}
      <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
    </>
  )
}
