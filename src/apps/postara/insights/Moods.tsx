/*
 * Rates the tone of recent mails and shows it per contact and per mail, with the workload of a
 * shared mailbox's team beside it. Stored mails are scored as part of the read and demo mails
 * while rendering, both by the same function, so the view gets one shape. The contact rows are
 * summed up by contactMoods from those scored mails, while the team comes from a database function
 * of its own. The mails decide what QueryView shows; the team card merely joins in when there is
 * something to compare.
 */
import { useQuery } from '@tanstack/react-query'
import { Minus, TrendingDown, TrendingUp } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { OnlineDot } from '#core/talk/onlineMembers.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { isObject, readBoolean, readList, readNumber, readText } from '#lib/read.ts'
import { splitMail } from '#lib/support/splitMail.ts'
import { sample } from '../demo/demoFigures.ts'
import { demoThreads } from '../demo/demoThreads.ts'
import { MailAvatar } from '../parts/MailAvatar.tsx'
import { moodMarks } from '../parts/marks.ts'
import { NeedsMailbox } from '../parts/NeedsMailbox.tsx'
import { displayNameOf } from '../parts/people.ts'
import { ageOf } from '../parts/times.ts'
import { useMailAccounts } from '../records/accounts.ts'
import type { MailMessage } from '../records/mail.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { contactMoods, moodOfScore, moodScore } from './moods.ts'

/**
 * Names the same columns as the select in heardQuery. A field added here has to be added there
 * too, or it will be missing at run time.
 */
type Heard = Pick<
  MailMessage,
  'id' | 'thread_id' | 'subject' | 'snippet' | 'from_email' | 'from_name' | 'sent_at' | 'body_text'
>

/**
 * Adds the email and name that the contact summary and rows use, then the mood and score. The
 * snippet stands in only when the body is null or undefined; a body that is an empty string is
 * kept and scored as it is. Just the text part from splitMail is rated. The score is spread last,
 * so its fields would win over equally named ones of the mail.
 */
const scored = (mails: readonly Heard[]) =>
  mails.map((mail) => ({
    ...mail,
    email: mail.from_email,
    name: mail.from_name || displayNameOf(mail.from_email),
    ...moodScore(splitMail(mail.body_text ?? mail.snippet ?? '').text),
  }))

/** The newest mails that people wrote; programs have no mood. */
const heardQuery = (accountId: string | null) =>
  tableQuery({
    key: ['postara', 'moods', accountId],
    tables: [],
    enabled: accountId !== null,
    staleTime: 60_000,
    // Scoring happens inside the read, so the cached result already holds the moods and a new
    // render doesn't rate 100 texts again. Sent mails, automatic ones, those with a category and
    // junk are left out on the server, before the limit, so they take up none of the 100 places.
    // The id gives mails of the same moment a stable order.
    read: async (signal) =>
      scored(
        dataOf(
          await supabase
            .from('postara_messages')
            .select('id, thread_id, subject, snippet, from_email, from_name, sent_at, body_text')
            .match({ account_id: accountId!, is_sent: false, is_automatic: false })
            .is('category', null)
            .neq('box', 'junk')
            .order('sent_at', { ascending: false })
            .order('id')
            .limit(100)
            .abortSignal(signal),
        ) ?? [],
      ),
  })

interface Member {
  id: string
  name: string
  email: string
  isOwner: boolean
  /** Threads whose last letter they wrote, in the inbox and out of it. */
  assigned: number
  completed: number
  /**
   * Whole minutes, or null when there is no average. An average of 0 is a real value and is shown,
   * while null hides the line.
   */
  avgResponseMin: number | null
}

const teamQuery = (accountId: string | null) =>
  tableQuery({
    key: ['postara', 'team', accountId],
    tables: ['postara_delegates'],
    enabled: accountId !== null,
    staleTime: 60_000,
    // The function's answer is untyped, so each field is read on its own: entries that aren't
    // objects are dropped, and missing texts and counts become "" and 0. The average has no such
    // default, since 0 would pass for an instant answer; 12.6 becomes 13, and anything but a
    // number becomes null.
    read: async (): Promise<Member[]> =>
      readList(await callDatabase('postara_team', { p_account_id: accountId! }))
        .filter(isObject)
        .map((member) => ({
          id: readText(member.id, ''),
          name: readText(member.name, ''),
          email: readText(member.email, ''),
          isOwner: readBoolean(member.isOwner, false),
          assigned: readNumber(member.assigned, 0),
          completed: readNumber(member.completed, 0),
          avgResponseMin:
            typeof member.avgResponseMin === 'number' ? Math.round(member.avgResponseMin) : null,
        })),
  })
/** How people sound in their mails, and who of a team answers them. */
export default function Moods() {
  const { t } = useMailLocale()
  const { accountId, isOwn, demoMode } = useMailAccounts()
  // Both reads are disabled while this is null, so nothing is fetched for an account that isn't
  // the user's own.
  const own = isOwn ? accountId : null
  const stored = useQuery(heardQuery(own))
  // Starts as an empty list and stays one if the read fails. The team card needs more than one
  // member, so it is then simply absent and no error is shown.
  const { data: team = [] } = useQuery(teamQuery(own))
  // Demo threads may come without messages, which the default turns into none. Going through
  // scored gives them the same fields as stored mails.
  const query = demoMode
    ? sample(scored(demoThreads('inbox').flatMap(({ messages = [] }) => messages)))
    : stored
  if (!isOwn && !demoMode) return <NeedsMailbox />
  // Contacts are summed up from all the loaded mails, but only the first 12 are shown, and of the
  // mails the first 20. A contact's total can thus count mails that aren't in the list beside it.
  // The highest assigned count in the team is passed to each row as the reference, so the bars can
  // be compared with one another.
  return (
    <div className="@container min-h-0 flex-1 overflow-y-auto p-6">
      <p className="mb-4 text-muted-foreground">{t('moods.desc')}</p>
      <QueryView
        query={query}
        failure={t('analytics.failed')}
        isEmpty={(mails) => mails.length === 0}
        empty={<p className="text-muted-foreground">{t('people.empty')}</p>}
      >
        {(mails) => (
          <div className="grid @3xl:grid-cols-2 grid-cols-[minmax(0,1fr)] items-start gap-4">
            <div className="grid grid-cols-[minmax(0,1fr)] gap-4">
              <Card className="p-4">
                <h2 className="mb-2 font-medium">{t('moods.people')}</h2>
                <ul className="grid gap-2">
                  {contactMoods(mails)
                    .slice(0, 12)
                    .map((contact) => (
                      <ContactSentimentRow key={contact.email} contact={contact} />
                    ))}
                </ul>
              </Card>
              {team.length > 1 && (
                <Card className="p-4">
                  <h2 className="mb-2 font-medium">{t('team.heading')}</h2>
                  <ul className="grid gap-3">
                    {team.map((member) => (
                      <TeamWorkloadRow
                        key={member.id}
                        member={member}
                        reference={Math.max(...team.map(({ assigned }) => assigned))}
                      />
                    ))}
                  </ul>
                </Card>
              )}
            </div>
            <Card className="p-4">
              <h2 className="mb-2 font-medium">{t('moods.mails')}</h2>
              <ul className="grid grid-cols-[minmax(0,1fr)] gap-1">
                {mails.slice(0, 20).map((mail) => (
                  <MessageMoodRow key={mail.id} mail={mail} />
                ))}
              </ul>
            </Card>
          </div>
        )}
      </QueryView>
    </div>
  )
}

/** Its sign stands before it in every language. */
const Signed = ({ score }: { score: number }) => (
  <span dir="ltr">{score > 0 ? `+${score}` : score}</span>
)
/**
 * Looked up with what moodOfScore makes of a contact's average. The mood of a single mail, which
 * can also be urgent, goes through moodMarks instead.
 */
const colors = {
  positive: 'text-success',
  neutral: 'text-muted-foreground',
  negative: 'text-destructive',
}
/**
 * Pairs of icon and colour class. The const assertion keeps them as fixed pairs, so taking one
 * apart gives a component and a string and not a mix of both types.
 */
const trends = {
  up: [TrendingUp, 'text-success'],
  down: [TrendingDown, 'text-destructive'],
  flat: [Minus, 'text-muted-foreground'],
} as const

/**
 * The type follows from what contactMoods returns, so a change there shows up here at compile
 * time.
 */
function ContactSentimentRow({ contact }: { contact: ReturnType<typeof contactMoods>[number] }) {
  const { t } = useMailLocale()
  const { email, name, avgScore, total, trend } = contact
  const [Sign, color] = trends[trend]
  // The bar shows the size of the average and its colour and direction show the sign. An average
  // of -40 fills 0.4 in red and is turned by 180 degrees, so it grows from the opposite end; 40
  // fills the same length in green from the usual one. The division expects averages between -100
  // and 100.
  return (
    <li className="flex items-center gap-3">
      <MailAvatar email={email} name={name} className="size-7 text-[10px]" />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5">
          <span className="truncate" title={email}>
            {name}
          </span>
          <Sign aria-label={t(`moods.trend.${trend}`)} className={cn('size-3.5 shrink-0', color)} />
        </span>
        <Bar
          fraction={Math.abs(avgScore) / 100}
          color={avgScore < 0 ? 'var(--destructive)' : 'var(--success)'}
          className={avgScore < 0 ? 'rotate-180' : undefined}
        />
      </span>
      <span className={cn('w-10 text-end tabular-nums', colors[moodOfScore(avgScore)])}>
        <Signed score={avgScore} />
      </span>
      <span className="w-16 text-end text-muted-foreground text-xs tabular-nums">
        {t(total === 1 ? 'moods.oneMail' : 'moods.total', { count: total })}
      </span>
    </li>
  )
}

function MessageMoodRow({ mail }: { mail: ReturnType<typeof scored>[number] }) {
  const { t, locale } = useMailLocale()
  const { open } = useFrame()
  const [Mark, tone] = moodMarks[mail.mood]
  // Urgent counts as well as negative, so a mail can be flagged without sounding unfriendly. The
  // flag sets both the row's tint and the extra badge.
  const isFlagged = mail.mood === 'negative' || mail.mood === 'urgent'
  // The whole row is one button that opens the thread, not the single mail. Only scores below 0
  // are red, so a 0 has the same colour as a positive score, though Signed writes it without a
  // plus.
  return (
    <li>
      <button
        type="button"
        onClick={() => void open(`all/${mail.thread_id}`)}
        className={cn(
          'flex w-full items-start gap-3 rounded-md border border-transparent px-2 py-1.5 text-start hover:bg-muted',
          isFlagged && 'border-warning/40 bg-warning-tint/40',
        )}
      >
        <Badge tone={tone} className="size-7 justify-center rounded-full">
          <Mark aria-label={t(`sentiment.${mail.mood}`)} className="size-4" />
        </Badge>
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2">
            <span className="truncate">{mail.subject || t('list.noSubject')}</span>
            {isFlagged && <Badge tone="warning">{t('moods.flagged')}</Badge>}
          </span>
          <span className="block truncate text-muted-foreground text-xs">{mail.snippet}</span>
          <span className="flex gap-1.5 text-muted-foreground text-xs">
            <span className="truncate">{mail.name}</span>·
            <span className="shrink-0">{ageOf(mail.sent_at ?? '', locale)}</span>·
            <span
              className={cn('tabular-nums', mail.score < 0 ? 'text-destructive' : 'text-success')}
            >
              <Signed score={mail.score} />
            </span>
          </span>
        </span>
      </button>
    </li>
  )
}

/**
 * The bar is relative to the busiest member: with a reference of 8, someone with 4 threads gets
 * half a bar and the one with 8 a full one. When nobody has any, the check for 0 avoids dividing 0
 * by 0, which would give NaN.
 */
function TeamWorkloadRow({ member, reference }: { member: Member; reference: number }) {
  const { t } = useMailLocale()
  const { id, name, email, isOwner, assigned, completed, avgResponseMin } = member
  // The warning colour depends on the count itself and not on the share: 10 threads keep the
  // default and 11 turn the bar red, even if the rest of the team has more.
  return (
    <li className="flex items-center gap-3">
      <span className="relative">
        <MailAvatar email={email} name={name} />
        <OnlineDot userId={id} labels={[t('team.online'), t('team.offline')]} />
      </span>
      <span className="min-w-0 flex-1">
        <span className="flex items-baseline gap-1.5">
          <span className="truncate">{name}</span>
          <span className="text-muted-foreground text-xs">
            {t(isOwner ? 'team.owner' : 'team.delegate')}
          </span>
        </span>
        <Bar
          fraction={reference === 0 ? 0 : assigned / reference}
          color={assigned > 10 ? 'var(--destructive)' : undefined}
        />
        <span className="text-muted-foreground text-xs">
          {t('delegation.activeCount', { count: assigned })}
        </span>
      </span>
      <span className="grid justify-items-end text-muted-foreground text-xs tabular-nums">
        <span>{t('delegation.doneCount', { count: completed })}</span>
        {avgResponseMin !== null && (
          <span>{t('delegation.avgMin', { count: avgResponseMin })}</span>
        )}
      </span>
    </li>
  )
}
