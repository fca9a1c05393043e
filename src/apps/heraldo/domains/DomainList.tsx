/*
 * Lists the domains a workspace sends from, with their reputation, checks, blocklists and daily
 * limit, below a row of summary figures. The register can stand at module level because its
 * actions need nothing but the row, while the component supplies the workspace and the right to
 * edit. Only the domain name is typed in; the other fields are kept out of the form and just
 * display what the record holds. Checks and warm-up moves are handed over by the row's id, and the
 * live subscription keeps the list current.
 */
import {
  CircleCheck,
  CircleHelp,
  CircleX,
  Flame,
  Globe,
  Pause,
  Play,
  RefreshCw,
} from 'lucide-react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import {
  asDomain,
  checkDomain,
  type Domain,
  domainMistake,
  domainReputationStats,
  domains,
  moveWarmup,
  reputationGrade,
} from './domains.ts'

const checks = {
  pass: { icon: CircleCheck, ink: 'text-success', label: 'Pass' },
  fail: { icon: CircleX, ink: 'text-destructive', label: 'Fail' },
  unknown: { icon: CircleHelp, ink: 'text-muted-foreground', label: 'Unknown' },
}

function Check({ name, status }: { name: string; status: string }) {
  // The cast promises a known status that the data may not hold, so the fallback shows any other
  // text as Unknown and the icon is still defined.
  const { icon: Icon, ink, label } = checks[status as keyof typeof checks] ?? checks.unknown
  return (
    <span title={`${name}: ${label}`} className="inline-flex items-center gap-1">
      <Icon aria-label={label} className={`size-4 ${ink}`} />
      {name}
    </span>
  )
}

const register = defineRegister<Domain>({
  id: 'domain',
  noun: 'domain',
  icon: Globe,
  hint: 'The part behind the @ of your sender address. Add it, and you hear of trouble before your mail lands in spam.',
  records: {
    ...domains,
    // Stands after the spread so that it replaces the plain add. The typed name passes through
    // asDomain first, and what that returns is what gets stored.
    add: (row: Domain) => domains.add({ ...row, domain: asDomain(row.domain) }),
  },
  canChange: false,
  removal: 'What it sent stays. Its daily limit is lifted.',
  fields: [
    {
      key: 'domain',
      label: 'Domain',
      required: true,
      help: 'As in news.example.com',
      check: domainMistake,
    },
    {
      key: 'reputation_score',
      label: 'Reputation',
      form: false,
      width: 135,
      // Compares with null on purpose: a score of 0 is a real, bad score and must still get its
      // grade, while null means there is nothing to grade.
      cell: ({ reputation_score: score }) =>
        score === null
          ? 'Nothing sent yet'
          : `${reputationGrade(score).grade} · ${reputationGrade(score).label}`,
    },
    {
      key: 'spf_status',
      label: 'Receivers can trust it',
      form: false,
      width: 215,
      // The column is keyed by the SPF status alone, yet its cell draws on all three checks of the
      // row.
      cell: ({ spf_status, dkim_status, dmarc_status }) => (
        <span className="flex gap-3">
          <Check name="SPF" status={spf_status} />
          <Check name="DKIM" status={dkim_status} />
          <Check name="DMARC" status={dmarc_status} />
        </span>
      ),
    },
    {
      key: 'blacklist_count',
      label: 'Blocklists',
      form: false,
      width: 125,
      // Tells three cases apart. A count of 2 shows a badge with the names in its tooltip, null
      // means no list has answered, and 0 reads None. Merging the last two would report a domain
      // as unlisted before anyone had looked.
      cell: ({ blacklist_count, blacklists }) =>
        blacklist_count ? (
          <span title={blacklists.join(', ')}>
            <Badge tone="destructive">{blacklist_count}</Badge>
          </span>
        ) : blacklist_count === null ? (
          <span title="No blocklist has answered yet">Unknown</span>
        ) : (
          'None'
        ),
    },
    {
      key: 'daily_send_limit',
      label: 'A day',
      form: false,
      width: 105,
      // A null limit means no limit at all. The day is added only while the warm-up runs, so a
      // limit of 500 reads “500 · day 4” when warming and just “500” when paused.
      cell: ({ daily_send_limit, warmup_day, warmup_status }) =>
        daily_send_limit === null
          ? 'No limit'
          : `${writeFigure(daily_send_limit)}${warmup_status === 'warming' ? ` · day ${warmup_day}` : ''}`,
    },
    {
      key: 'checked_at',
      label: 'Checked',
      form: false,
      width: 110,
      cell: ({ checked_at }) => relativeTime(checked_at),
    },
  ],
  statuses: {
    column: 'warmup_status',
    values: {
      not_started: { label: 'Not Started', tone: 'neutral' },
      warming: { label: 'Warming Up', tone: 'warning' },
      paused: { label: 'Paused', tone: 'warning' },
      completed: { label: 'Completed', tone: 'success' },
    },
  },
  // The row's id is part of every action id, which keeps the same action on two domains apart.
  // Pause is offered only while warming and resume only while paused. Starting has no such
  // condition, so a paused or completed warm-up can begin again.
  actions: ({ id, warmup_status: status }) => [
    {
      id: `domain.check.${id}`,
      label: 'Check now',
      icon: RefreshCw,
      run: () => checkDomain(id),
    },
    {
      id: `domain.warm.${id}`,
      label: status === 'not_started' ? 'Start warm-up' : 'Start warm-up anew',
      icon: Flame,
      // The first start and a later one are the same move; only the label differs.
      run: () => moveWarmup(id, 'start'),
    },
    {
      id: `domain.pause.${id}`,
      label: 'Pause warm-up',
      icon: Pause,
      available: status === 'warming',
      run: () => moveWarmup(id, 'pause'),
    },
    {
      id: `domain.resume.${id}`,
      label: 'Go on with warm-up',
      icon: Play,
      available: status === 'paused',
      run: () => moveWarmup(id, 'resume'),
    },
  ],
})

/** The domains that mail is sent from: whether receivers trust them, and how much they may send. */
export default function DomainList() {
  const { currentWorkspace } = useWorkspace()
  // Undefined while no workspace is chosen, and passed on as such to the list, the subscription
  // and the register.
  const id = currentWorkspace?.id
  const { rows } = domains.useList(id)
  // Picks up changes to this workspace's rows that were not made on this page, such as new check
  // results.
  useLiveRows(['heraldo_domain_reputation'], 'workspace_id', id)
  // Worked out from the loaded rows on every render, so the figures follow the list. They are
  // hidden while it is empty, and a missing average shows as a dash.
  const stats = domainReputationStats(rows)
  return (
    <>
      {rows.length > 0 && (
        <FigureRow>
          <Figure label="Average reputation" value={stats.avgScore ?? '—'} />
          <Figure
            label="Trusted"
            value={`${stats.authHealthy} of ${stats.total}`}
            detail="SPF, DKIM and DMARC pass"
          />
          <Figure label="Warming up" value={stats.warming} />
          <Figure label="On blocklists" value={stats.blacklisted} />
        </FigureRow>
      )}
      <RegisterView
        register={register}
        scopeId={id}
        canEdit={reaches(currentWorkspace?.role, 'admin')}
      />
    </>
  )
}
