/*
 * Shows what a workspace earns from its templates: the state of its payout account, a card for
 * each currency with its sums and a button to ask for a payout, and a table of the payouts so far.
 * Earnings and payouts are separate queries on the same workspace. Amounts arrive in minor units
 * and pass through one formatter just before they are shown. The account's card has a query and a
 * busy state of its own, so it loads and waits apart from the rest.
 */
import { useQuery } from '@tanstack/react-query'
import { Banknote, CircleAlert, CircleCheck } from 'lucide-react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { plural } from '#lib/text.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { fromMinor } from '../records/market.ts'
import {
  connectAccount,
  connectPayouts,
  earnings,
  payouts,
  requestPayout,
} from '../records/money.ts'

/** What the workspace's templates brought in, and the account to which that goes. */
export function Earnings() {
  // Falls back to an empty string because the hooks below must run on every render, even while
  // there is no workspace.
  const { workspaceId = '' } = usePatternly()
  const { money, shortMoment } = useNotation()
  // Both tables are named because the cards and the payout list read from different ones.
  useLiveRows(['patternly_earnings', 'patternly_payouts'], 'workspace_id', workspaceId)
  const query = useQuery(earnings(workspaceId))
  const paid = useQuery(payouts(workspaceId))
  // One flag serves all currencies: while a payout is being asked for, the button on each card is
  // busy, not just the one that was pressed.
  const [busy, run] = useBusy()
  // Takes the currency first, so that a card can fix it once and write many amounts with it. The
  // amount is in minor units and is converted here; passing one that is already converted would
  // convert it twice.
  const say = (currency: string) => (minor: number) => money(fromMinor(minor), currency)
  // The payouts below are hidden only once the earnings are known to be empty. Until there is
  // data, the length is undefined, which is not 0, and the section stays.
  return (
    <>
      <StripePayoutsCard workspaceId={workspaceId} />
      <QueryView
        query={query}
        failure="The earnings could not be loaded."
        empty={
          <EmptyState
            icon={Banknote}
            title="Nothing sold yet"
            description="70% of each sale of your templates is yours."
          />
        }
      >
        {(rows) => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,20rem),1fr))] gap-4">
            {rows.map(({ currency, gross, royalty, available, pending, paid: sent, count }) => {
              // Also handed to requestPayout, so that amounts are written there as they are on the
              // card.
              const write = say(currency)
              // What is available is not listed here, as it stands on the button. The labels
              // double as React keys, so no two may be the same.
              const facts = [
                ['Sold for', write(gross)],
                ['Your part', write(royalty)],
                ['Still to come', write(pending)],
                ['Paid out', write(sent)],
              ]
              // Currencies are never added together; each has its own card and its own payout. The
              // button needs more than 0 available. A failed request is caught at the click, so
              // `run` gets a promise that fulfils either way.
              return (
                <li key={currency}>
                  <Card className="flex flex-col gap-3">
                    <p className="flex items-center justify-between">
                      <span className="font-medium">{currency}</span>
                      <span className="text-muted-foreground text-xs">{plural(count, 'sale')}</span>
                    </p>
                    <dl className="grid grid-cols-[1fr_auto] gap-y-1">
                      {facts.map(([label, amount]) => (
                        <div key={label} className="contents">
                          <dt className="text-muted-foreground">{label}</dt>
                          <dd className="text-right tabular-nums">{amount}</dd>
                        </div>
                      ))}
                    </dl>
                    <Button
                      size="sm"
                      busy={busy}
                      disabled={available <= 0}
                      onClick={() =>
                        run(() => requestPayout(workspaceId, currency, write).catch(() => {}))
                      }
                    >
                      {available > 0 ? `Pay out ${write(available)}` : 'Nothing to pay out yet'}
                    </Button>
                  </Card>
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
      {query.data?.length !== 0 && (
        <Section
          title="Payouts"
          description="A sale is paid out once it can no longer be given back: after 14 days, or with the first document."
        >
          <DataTable
            label="Payouts"
            rows={paid.data}
            query={paid}
            rowId={({ id }) => id}
            columns={[
              {
                id: 'asked',
                header: 'Asked for',
                cell: ({ created_at }) => shortMoment(created_at),
              },
              {
                id: 'status',
                header: 'Status',
                width: 140,
                // Every status other than 'paid' reads as 'On its way', so a further status would
                // need a case of its own to be told apart.
                cell: ({ status }) => (
                  <StatusBadge tone={status === 'paid' ? 'success' : 'warning'}>
                    {status === 'paid' ? 'Paid' : 'On its way'}
                  </StatusBadge>
                ),
              },
              {
                id: 'amount',
                header: 'Amount',
                align: 'right',
                width: 140,
                // Payouts in different currencies share this table, so the formatter is made anew
                // for each row.
                cell: ({ total_minor, currency }) => say(currency)(total_minor),
              },
            ]}
            empty={
              <EmptyHint icon={Banknote} title="No payouts yet" hint="They are listed here." />
            }
          />
        </Section>
      )}
    </>
  )
}

/** Where the seller's account stands. */
function StripePayoutsCard({ workspaceId }: { workspaceId: string }) {
  const query = useQuery(connectAccount(workspaceId))
  // Separate from the flag in Earnings, so asking for a payout does not block this button.
  const [busy, run] = useBusy()
  return (
    <QueryView query={query} failure="The account could not be read.">
      {({ isSetUp, account }) => {
        // This is about the backend, not the seller: without a payment service there is nothing to
        // connect to, so the account is not looked at.
        if (!isSetUp) {
          return (
            <Notice title="No payment service is set up">
              Templates can only be free. Whoever runs this backend can add a service.
            </Notice>
          )
        }
        // Both switches must be on. An account with payouts on but charges off still counts as
        // unfinished.
        const isConnected = account?.payouts_enabled && account.charges_enabled
        // Three states: no account gives 'Connect payouts', an account with either switch off
        // 'Continue setup', and one with both on 'Manage'.
        const label = isConnected ? 'Manage' : account ? 'Continue setup' : 'Connect payouts'
        // The button calls connectPayouts in all three states; only its wording and look differ.
        return (
          <Card className="flex flex-wrap items-center gap-3">
            {isConnected ? (
              <CircleCheck aria-hidden className="size-5 text-success" />
            ) : (
              <CircleAlert aria-hidden className="size-5 text-warning" />
            )}
            <div className="min-w-0 flex-1 basis-60">
              <h2 className="font-medium">Stripe payouts</h2>
              <p className="text-muted-foreground">
                {isConnected
                  ? 'Connected. Royalties can be paid out to your bank account.'
                  : account
                    ? 'Setup started — Stripe still needs additional information.'
                    : 'Connect a Stripe account to receive royalties from template sales.'}
              </p>
              {account && (
                <p className="mt-1.5 flex flex-wrap gap-1.5">
                  <Badge tone={account.charges_enabled ? 'success' : 'warning'}>
                    {`Charges ${account.charges_enabled ? 'on' : 'off'}`}
                  </Badge>
                  <Badge tone={account.payouts_enabled ? 'success' : 'warning'}>
                    {`Payouts ${account.payouts_enabled ? 'on' : 'off'}`}
                  </Badge>
                  {account.default_currency && (
                    <Badge tone="outline">{account.default_currency}</Badge>
                  )}
                </p>
              )}
            </div>
            <Button
              size="sm"
              variant={isConnected ? 'outline' : 'default'}
              busy={busy}
              onClick={() => run(() => connectPayouts(workspaceId).catch(() => {}))}
            >
              {label}
            </Button>
          </Card>
        )
      }}
    </QueryView>
  )
}
