/*
 * Shows the duplicate groups of one kind as cards and merges them once the user agrees. On render,
 * contacts, deals or companies are brought into one shape, and dismissals and the confidence level
 * thin them out. What the user picks on a card goes up into the choices held here, and mergingOf
 * reads it back when a merge starts. Groups of high confidence that need no look can be merged
 * together or, on their own card, without a question; the others ask first.
 */
import { Check, Merge } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, useNotation, writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import type { Deal } from '#lib/deals/deal.ts'
import type { DuplicateGroup } from '#lib/deals/duplicates.ts'
import { normalizeContactName } from '#lib/deals/names.ts'
import { capitalize } from '#lib/text.ts'
import { dayIn } from '#lib/zone.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { columnsOf } from '../records/rows.ts'
import { FieldChoice } from './FieldChoice.tsx'
import type { Duplicates } from './findDuplicates.ts'
import { type MergedGroup, type MergedKind, merge, mergeAll } from './merge.ts'

/** A record of any kind, as a group shows it. */
interface Member {
  /**
   * An id, or for companies the spelling itself, since merge expects these in primary and others.
   */
  key: string
  title: string
  detail: string
}

type Shown = Pick<
  DuplicateGroup<unknown>,
  'id' | 'primaryId' | 'matchReason' | 'confidence' | 'score'
> & {
  members: Member[]
  /**
   * Isn't merged unseen: a deal that was won or lost, or last year's renewal would vanish from last year's revenue;
   * people with different names, who may share their company's phone.
   */
  needsLook?: boolean
}

/** What the user decided about a group. */
interface Choice {
  /**
   * Key of the member that stays; mergingOf puts the remaining members into others.
   */
  primary: string
  /** Of deals: values of the others that the one that stays takes over. */
  fields: Partial<Deal>
}

const tones = { high: 'success', medium: 'warning', low: 'neutral' } as const
/**
 * Limits the cards drawn, not the work: with 130 groups shown, 100 cards appear and the text below
 * them counts 30 more, while merging all of high confidence also covers those beyond 100.
 */
const mostShown = 100
const nounOf = { contacts: 'contact', companies: 'spelling', deals: 'deal' }
/**
 * Added right after a full stop in the question of mergeSure, hence the leading spaces. Companies
 * have nothing to add, as their groups never get needsLook.
 */
const leftOut = {
  contacts: ' People with different names are left for you to look at.',
  companies: '',
  deals: ' Deals that were won or lost are left for you to look at.',
}

interface DuplicateGroupsProps {
  kind: MergedKind
  found: Duplicates
  level?: 'all' | DuplicateGroup<unknown>['confidence']
}

/** Groups of records that may be the same. Those that are only similar are merged one by one. */
export function DuplicateGroups({ kind, found, level = 'all' }: DuplicateGroupsProps) {
  const { workspaceId, deals, zone } = useCrm()
  const { day: writeDay } = useNotation()
  const money = useMoney()
  // The deals sent for comparison carry no outcome, currency or closing time, so these are looked
  // up here by id.
  const known = useMemo(() => new Map(deals.map((deal) => [deal.id, deal])), [deals])
  // Kept in this component alone: a dismissed group comes back when it is mounted anew.
  const [dismissed, setDismissed] = useState<ReadonlySet<string>>(new Set())
  const [choices, setChoices] = useState<ReadonlyMap<string, Choice>>(new Map())
  // Undefined unless mergeSure is running. While it is set, the button for all is hidden and the
  // cards can't start a merge.
  const [progress, setProgress] = useState<{ done: number; of: number }>()

  // Gives the outcome and the written day for a deal with a closing time, and otherwise a falsy
  // value, which filter(Boolean) drops from the detail.
  const decisionOf = (deal: Deal | undefined) =>
    deal?.closedAt && `${capitalize(deal.outcome)} ${writeDay(dayIn(zone, deal.closedAt))}`

  const groups = (): Shown[] => {
    if (kind === 'contacts') {
      // Names are compared in normalized form, and one that normalizes to nothing is dropped by
      // flatMap. So a nameless record beside one named person gives a set of 1 and needs no look,
      // while two different names give 2.
      return found.contacts.map(({ items, ...group }) => ({
        ...group,
        needsLook: new Set(items.flatMap(({ name }) => normalizeContactName(name) || [])).size > 1,
        members: items.map(({ id, name, email, company }) => ({
          key: id,
          title: name || email,
          detail: [email, company].filter(Boolean).join(' · '),
        })),
      }))
    }
    if (kind === 'deals') {
      // A deal missing from known has an undefined outcome, which also differs from open, so its
      // group is held back for a look.
      return found.deals.map(({ items, ...group }) => ({
        ...group,
        needsLook: items.some(({ id }) => known.get(id)?.outcome !== 'open'),
        members: items.map(({ id, title, companyName, value }) => ({
          key: id,
          title,
          detail: [companyName, money(value, known.get(id)?.currency), decisionOf(known.get(id))]
            .filter(Boolean)
            .join(' · '),
        })),
      }))
    }
    // Without needsLook, a group of spellings counts as sure by its confidence alone.
    return found.companies.map(({ items, ...group }) => ({
      ...group,
      members: items.map(({ name, dealCount, contactCount }) => ({
        key: name,
        title: name,
        detail: `${counted(dealCount, 'deal')}, ${counted(contactCount, 'contact')}`,
      })),
    }))
  }
  const shown = groups().filter(
    ({ id, confidence }) => !dismissed.has(id) && (level === 'all' || confidence === level),
  )
  // Taken from shown, so dismissed groups and those hidden by the level stay out of a merge of
  // all.
  const sure = shown.filter(({ confidence, needsLook }) => confidence === 'high' && !needsLook)
  const choiceOf = ({ id, primaryId }: Shown) =>
    choices.get(id) ?? { primary: primaryId, fields: {} }
  // With members a, b and c and b chosen, primary is b and others are a and c. Fields go along for
  // any kind, but fold sends them for deals alone.
  const mergingOf = (group: Shown): MergedGroup => {
    const { primary, fields } = choiceOf(group)
    const others = group.members.map(({ key }) => key).filter((key) => key !== primary)
    return { workspaceId: workspaceId ?? '', kind, primary, others, fields: columnsOf(fields) }
  }
  const mergeOne = async (group: Shown) => {
    const { primary } = choiceOf(group)
    const stays = group.members.find(({ key }) => key === primary)
    const isSure = group.confidence === 'high' && !group.needsLook
    const isAgreed =
      isSure ||
      (await confirm({
        title: `Merge ${counted(group.members.length, nounOf[kind])} into one?`,
        description: `${
          group.confidence === 'high' ? '' : `${group.matchReason}. `
        }“${stays?.title}” stays, and these go into it: ${group.members
          .filter((member) => member !== stays)
          .map(({ title, detail }) => [title, detail].filter(Boolean).join(' · '))
          .join('; ')}.`,
        confirmLabel: 'Merge',
      }))
    if (isAgreed) await merge(mergingOf(group))
  }
  const mergeSure = async () => {
    const isAgreed = await confirm({
      title: `Merge ${counted(sure.length, 'group')}?`,
      description: `In each, the record marked “Stays” takes over what hangs on the others.${leftOut[kind]}`,
      confirmLabel: 'Merge',
    })
    if (!isAgreed) return
    // This call keeps the groups of the render in which the button was pressed, so total and list
    // stay in step even if the records change while it runs.
    const of = sure.length
    setProgress({ done: 0, of })
    // mergeAll reports before each group, so three groups give 0, 1 and 2. A rejection is
    // swallowed so that the next line still clears the progress; otherwise the cards would stay
    // disabled.
    await mergeAll(sure.map(mergingOf), (done) => setProgress({ done, of })).catch(() => {})
    setProgress(undefined)
  }

  return (
    <div className="flex flex-col gap-3">
      {sure.length > 1 && !progress && (
        <Button variant="outline" size="sm" className="self-end" onClick={() => void mergeSure()}>
          <Merge aria-hidden />
          Merge all {writeFigure(sure.length)} of high confidence
        </Button>
      )}
      {progress && (
        <Progress
          label="Merging"
          value={progress.done}
          max={progress.of}
          valueText={`${progress.done} of ${progress.of}`}
        />
      )}
      {shown.length === 0 && (
        <EmptyState
          icon={Check}
          title={`No duplicate ${kind} found`}
          description={`All your ${kind} appear to be unique`}
        />
      )}
      {shown.slice(0, mostShown).map((group) => (
        <GroupCard
          key={group.id}
          group={group}
          onDismiss={() => setDismissed(new Set([...dismissed, group.id]))}
          choice={choiceOf(group)}
          onChoice={(choice) => setChoices(new Map(choices).set(group.id, choice))}
          isWaiting={progress !== undefined}
          onMerge={() => mergeOne(group)}
          hasChoice={kind === 'deals'}
        />
      ))}
      {shown.length > mostShown && (
        <p className="text-center text-muted-foreground">
          {shown.length - mostShown} more follow once these are done.
        </p>
      )}
      {dismissed.size > 0 && (
        <Button variant="ghost" size="sm" onClick={() => setDismissed(new Set())}>
          Show {counted(dismissed.size, 'dismissed group')} again
        </Button>
      )}
    </div>
  )
}

interface GroupCardProps {
  group: Shown
  onDismiss: () => void
  choice: Choice
  /**
   * Replaces the whole choice, so callers spread the old one to keep the part they don't change.
   */
  onChoice: (choice: Choice) => void
  /** While many are being merged. */
  isWaiting: boolean
  /**
   * Also resolves, without a merge, when the user declines.
   */
  onMerge: () => Promise<unknown>
  /** Whether values of the others can be chosen for the one that stays. */
  hasChoice: boolean
}

function GroupCard({
  group,
  onDismiss,
  choice,
  onChoice,
  isWaiting,
  onMerge,
  hasChoice,
}: GroupCardProps) {
  const { members, confidence, score, matchReason } = group
  const { primary: chosen, fields } = choice
  const [isMerging, setMerging] = useState(false)
  // Busy lasts through the question as well as the merge. Catching a rejection lets the last line
  // run, without which the button would stay busy.
  const run = async () => {
    setMerging(true)
    await onMerge().catch(() => {})
    setMerging(false)
  }
  return (
    <Card className="flex flex-col gap-2 p-3">
      <div className="flex flex-wrap items-center gap-2">
        <Badge tone={tones[confidence]}>
          {capitalize(confidence)} · {score}%
        </Badge>
        <span className="min-w-0 flex-1 truncate text-muted-foreground" title={matchReason}>
          {matchReason}
        </span>
        <Button variant="ghost" size="sm" onClick={onDismiss}>
          Dismiss
        </Button>
        <Button variant="outline" size="sm" busy={isMerging} disabled={isWaiting} onClick={run}>
          <Merge aria-hidden />
          Merge
        </Button>
      </div>
      <div
        role="radiogroup"
        aria-label="The one that stays"
        className="grid grid-cols-1 gap-1 sm:grid-cols-2"
      >
        {members.map(({ key, title, detail }) => (
          // biome-ignore lint/a11y/useSemanticElements: a record with two lines is no plain radio button.
          <button
            key={key}
            type="button"
            role="radio"
            aria-checked={key === chosen}
            onClick={() => onChoice({ ...choice, primary: key })}
            className={cn(
              'flex min-w-0 flex-col rounded-md border px-2.5 py-1.5 text-left hover:bg-accent',
              key === chosen && 'border-primary bg-primary-tint',
            )}
          >
            <span className="flex items-center gap-2 font-medium">
              <span className="truncate">{title}</span>
              {key === chosen && <Badge tone="primary">Stays</Badge>}
            </span>
            <span className="truncate text-muted-foreground text-xs">{detail}</span>
          </button>
        ))}
      </div>
      {hasChoice && (
        <FieldChoice
          ids={members.map(({ key }) => key)}
          primary={chosen}
          fields={fields}
          onChange={(next) => onChoice({ ...choice, fields: next })}
        />
      )}
    </Card>
  )
}
