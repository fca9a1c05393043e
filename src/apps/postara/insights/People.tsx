/*
 * Lists the people a mailbox wrote with over 90 days, and opens a new mail to whoever's row is
 * chosen. The figures come from figuresQuery or, in demo mode, from demo data passed through
 * sample, so that QueryView can take either one. Every person gets a score from relationshipScore
 * before the rows reach the table, and the last column turns that number into a label and a color.
 */
import { useQuery } from '@tanstack/react-query'
import { DataTable } from '#core/ui/DataTable.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useCompose } from '../compose/useCompose.ts'
import { demoContacts } from '../demo/demoContacts.ts'
import { demoFigures, sample } from '../demo/demoFigures.ts'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { NeedsMailbox } from '../parts/NeedsMailbox.tsx'
import { displayNameOf } from '../parts/people.ts'
import { useMailAccounts } from '../records/accounts.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { figuresQuery } from './figures.ts'
import { relationshipScore, relationshipStrength } from './inboxHealth.ts'

/**
 * Null means that no time is known and shows as a dash, so it can't be mistaken for a quick
 * answer. Below one hour the value is turned into minutes: 0.5 becomes "30 min", while 1.5 becomes
 * "1.5 h".
 */
const hours = (value: number | null) =>
  value === null ? '—' : value < 1 ? `${Math.round(value * 60)} min` : `${value.toFixed(1)} h`

type Counted = Record<'received' | 'sent', number>
type Timed = Record<'theirHours' | 'yourHours', number | null>

/**
 * Asks of a row no more than the two counts, so the column fits any row type that has them. It
 * sorts by the raw number, not by the localized text, in which "1,000" would come before "9".
 */
const count = (id: keyof Counted, header: string) => ({
  id,
  header,
  width: 110,
  align: 'right' as const,
  sort: (row: Counted) => row[id],
  cell: (row: Counted) => row[id].toLocaleString(),
})
const time = (id: keyof Timed, header: string) => ({
  id,
  header,
  width: 130,
  align: 'right' as const,
  sort: (row: Timed) => row[id],
  cell: (row: Timed) => hours(row[id]),
})

/** Whom a mailbox writes with, and how fast both answer. */
export default function People() {
  const { t } = useMailLocale()
  const { accountId, isOwn, demoMode } = useMailAccounts()
  const { openCompose } = useCompose()
  // Without an own mailbox the id is null, which switches the query off. The hook still has to run
  // on every render, so the early return for NeedsMailbox comes after it.
  const stored = useQuery(figuresQuery(isOwn ? accountId : null, 90))
  const query = demoMode ? sample({ ...demoFigures(90), people: demoContacts }) : stored
  if (!isOwn && !demoMode) return <NeedsMailbox />
  return (
    <div className="min-h-0 flex-1 overflow-y-auto p-6">
      <QueryView
        query={query}
        failure={t('analytics.failed')}
        isEmpty={({ people }) => people.length === 0}
        empty={<p className="text-muted-foreground">{t('people.empty')}</p>}
      >
        {({ people }) => (
          <DataTable
            label={t('places.people')}
            rows={people.map((person) => ({ score: relationshipScore(person), ...person }))}
            rowId={({ email }) => email}
            empty={null}
            onOpen={({ email }) => openCompose('new', undefined, { to: email })}
            columns={[
              {
                id: 'name',
                header: t('people.name'),
                // Sorts by the same text that the cell shows. The name may be an empty string, so
                // `||` is needed here; `??` would keep the empty name.
                sort: ({ email, name }) => name || displayNameOf(email),
                cell: ({ email, name }) => (
                  <span className="flex items-center gap-2">
                    <MailAvatar email={email} name={name} className="size-6 text-[10px]" />
                    <span className="truncate">{name || displayNameOf(email)}</span>
                    <span className="truncate text-muted-foreground text-xs">{email}</span>
                  </span>
                ),
              },
              count('received', t('analytics.received')),
              count('sent', t('analytics.sent')),
              time('theirHours', t('people.theirTime')),
              time('yourHours', t('people.yourTime')),
              {
                id: 'score',
                header: t('people.strength'),
                width: 120,
                // Sorting goes by the number behind the label, so 95 and 82 keep their order
                // although both read as "Strong".
                sort: ({ score }) => score,
                cell: ({ score }) => {
                  const { label, color } = relationshipStrength(score)
                  return <span className={color}>{label}</span>
                },
              },
            ]}
          />
        )}
      </QueryView>
    </div>
  )
}
