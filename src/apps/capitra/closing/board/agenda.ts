/*
 * Describes the two kinds of records behind board preparation, agenda items and things to prepare,
 * each with its looks and its register. Both carry a meetingId, which the form fields leave out
 * because the views supply it when they tie the records to a meeting. The look tables give the
 * forms their choices and the rows their badges, so their keys are the stored values. Being
 * overdue is the exception: it is worked out from the due day when shown.
 */
import {
  Banknote,
  Briefcase,
  CircleCheck,
  CircleDashed,
  ClipboardList,
  Cpu,
  Eye,
  Gavel,
  Info,
  ListChecks,
  type LucideIcon,
  MessagesSquare,
  Minus,
  Scale,
  ShieldCheck,
  TrendingUp,
  TriangleAlert,
  Vote,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { companyEntries } from '../../records/entries.ts'

/**
 * Added to the looks whose entries must each bring an icon; statuses of agenda items and
 * priorities do without.
 */
type Icon = { icon: LucideIcon }

/**
 * The info entry must stay, because the agenda falls back to it for a type it does not know.
 */
export const agendaTypes = looksOf<string, Icon>({
  info: { label: 'Information', hue: 'muted', icon: Info },
  vote: { label: 'Vote', hue: 'red', icon: Vote },
  update: { label: 'Update', hue: 'blue', icon: TrendingUp },
  discussion: { label: 'Discussion', hue: 'amber', icon: MessagesSquare },
})
export const agendaStatuses = looksOf({
  draft: { label: 'Draft', hue: 'muted' },
  presenter_pending: { label: 'Presenter Pending', hue: 'amber' },
  confirmed: { label: 'Confirmed', hue: 'emerald' },
})

export interface BoardPrepAgendaItem {
  id: string
  meetingId: string
  title: string
  /** The running number. */
  order: number
  presenter?: string
  /** In minutes. */
  duration: number
  /**
   * A key of agendaTypes, held as a plain string that the compiler does not check.
   */
  type: string
  status: string
  preReadDoc?: string
  notes?: string
}

/**
 * Place has no initial value here, since it depends on the items already there; MeetingAgenda
 * fills it in for its meeting. The 15 minutes are the same for each new item.
 */
export const agenda = defineRegister({
  id: 'agenda-item',
  noun: 'agenda item',
  icon: ClipboardList,
  hint: 'What the board goes through, who presents it and how long it takes.',
  records: companyEntries<BoardPrepAgendaItem>('board_agenda_item'),
  fields: [
    { key: 'title', label: 'Item', required: true, isWide: true },
    { key: 'order', label: 'Place', kind: 'number', required: true },
    { key: 'duration', label: 'Minutes', kind: 'number', required: true, initial: '15' },
    { key: 'presenter', label: 'Who presents' },
    {
      key: 'type',
      label: 'Kind',
      kind: 'choice',
      choices: choicesOf(agendaTypes),
      initial: 'update',
    },
    {
      key: 'status',
      label: 'State',
      kind: 'choice',
      choices: choicesOf(agendaStatuses),
      initial: 'draft',
    },
    { key: 'preReadDoc', label: 'To read before' },
    { key: 'notes', label: 'Notes', kind: 'long' },
  ],
})

/**
 * Offered as choices in the form of the preparations below.
 */
export const BOARD_PREP_ITEM_CATEGORIES = looksOf<string, Icon>({
  legal: { label: 'Legal', hue: 'purple', icon: Gavel },
  financial: { label: 'Financial', hue: 'emerald', icon: Banknote },
  technical: { label: 'Technical', hue: 'blue', icon: Cpu },
  commercial: { label: 'Commercial', hue: 'amber', icon: Briefcase },
  governance: { label: 'Governance', hue: 'sky', icon: Scale },
  compliance: { label: 'Compliance', hue: 'rose', icon: ShieldCheck },
})
/**
 * Includes overdue for the badge only. The form filters it out, and preparationStatus is what
 * brings it up.
 */
export const BOARD_PREP_ITEM_STATUSES = looksOf<string, Icon>({
  pending: { label: 'Pending', hue: 'muted', icon: CircleDashed },
  in_review: { label: 'In Review', hue: 'blue', icon: Eye },
  completed: { label: 'Completed', hue: 'emerald', icon: CircleCheck },
  overdue: { label: 'Overdue', hue: 'rose', icon: TriangleAlert },
  waived: { label: 'Waived', hue: 'muted', icon: Minus },
})
export const BOARD_PREP_PRIORITIES = looksOf({
  critical: { label: 'Critical', hue: 'rose' },
  high: { label: 'High', hue: 'amber' },
  medium: { label: 'Medium', hue: 'sky' },
  low: { label: 'Low', hue: 'muted' },
})

/** Something to have ready for the meeting. */
export interface BoardPrepItem {
  id: string
  meetingId: string
  title: string
  category: string
  /**
   * The state as chosen by hand. For display it goes through preparationStatus, while the count of
   * prepared things reads it directly.
   */
  status: string
  priority: string
  owner?: string
  /**
   * Optional; a thing without a day is never shown as overdue.
   */
  dueDate?: Day
}

/**
 * Its initial values have to be keys of the tables above, and pending is one of the two states
 * that can turn overdue.
 */
export const preparations = defineRegister({
  id: 'board-preparation',
  noun: 'thing to prepare',
  plural: 'things to prepare',
  icon: ListChecks,
  hint: 'What has to be ready before the board meets.',
  records: companyEntries<BoardPrepItem>('board_preparation'),
  fields: [
    { key: 'title', label: 'What', required: true, isWide: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: choicesOf(BOARD_PREP_ITEM_CATEGORIES),
      initial: 'financial',
    },
    {
      key: 'priority',
      label: 'Priority',
      kind: 'choice',
      choices: choicesOf(BOARD_PREP_PRIORITIES),
      initial: 'medium',
    },
    {
      key: 'status',
      label: 'State',
      kind: 'choice',
      // What is overdue follows from its day.
      choices: choicesOf(BOARD_PREP_ITEM_STATUSES).filter(({ value }) => value !== 'overdue'),
      initial: 'pending',
    },
    { key: 'owner', label: 'Who sees to it' },
    { key: 'dueDate', label: 'Until', kind: 'day' },
  ],
})

/**
 * Lets a passed due day override the stored state, without writing anything back. Due on the 3rd
 * and still pending, a thing is overdue from the 4th; on the 3rd itself it is not, because the
 * comparison is strict. Completed and waived things keep their state however late it is.
 */
export const preparationStatus = (
  { status, dueDate }: Pick<BoardPrepItem, 'status' | 'dueDate'>,
  today: Day,
): string =>
  dueDate && dueDate < today && (status === 'pending' || status === 'in_review')
    ? 'overdue'
    : status
