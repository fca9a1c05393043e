/*
 * Defines what the company keeps on its legal side: group companies, legal items, requirements and
 * filings by country. All four registers keep their rows through companyEntries, each under its
 * own kind, while the looks of statuses and risks are shared with the views. Legal items derive
 * their status steps from legalStatuses, and requirements offer the same table as a plain choice
 * in the form.
 */
import {
  Building2,
  CircleCheck,
  CircleDashed,
  CircleDotDashed,
  FileWarning,
  Gavel,
  Globe,
  type LucideIcon,
  ScrollText,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { companyEntries } from '../../records/entries.ts'

/**
 * Serves both legal items and requirements, so a change here shows in both. A new status also
 * needs an entry in toneOf and a verb in legalItems.
 */
export const legalStatuses = looksOf<string, { icon: LucideIcon }>({
  pending: { label: 'Pending', hue: 'amber', icon: CircleDashed },
  in_progress: { label: 'In progress', hue: 'blue', icon: CircleDotDashed },
  done: { label: 'Done', hue: 'emerald', icon: CircleCheck },
  at_risk: { label: 'At risk', hue: 'red', icon: FileWarning },
})
/**
 * The same three keys are written out once more in legalItems, with tones in place of hues. A new
 * priority has to go into both.
 */
export const legalPriorities = looksOf({
  high: { label: 'High', hue: 'red' },
  medium: { label: 'Medium', hue: 'amber' },
  low: { label: 'Low', hue: 'muted' },
})

/** A company of the group. */
export interface GroupEntity {
  id: string
  name: string
  type?: string
  jurisdiction?: string
  /** How much of it the one above holds. */
  ownership?: string
  /**
   * The id of the company that holds this one. Ownership describes that same link, as text that is
   * shown as typed and never reckoned with.
   */
  parentId?: string
}

/**
 * "Held by" has no choices here, since they depend on the companies already entered; EntityTree
 * adds them before it opens an editor.
 */
export const entities = defineRegister({
  id: 'entity',
  noun: 'entity',
  plural: 'entities',
  icon: Building2,
  hint: 'The companies of your group, and who holds whom.',
  records: companyEntries<GroupEntity>('entity'),
  removal: 'What it holds moves to the top.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'type', label: 'Legal form' },
    { key: 'jurisdiction', label: 'Jurisdiction' },
    { key: 'parentId', label: 'Held by', kind: 'choice' },
    { key: 'ownership', label: 'How much of it', help: 'As in 100 %.' },
  ],
})

export interface LegalItem {
  id: string
  name: string
  type?: string
  status: string
  assignedTo?: string
  dueDate?: Day
  priority: string
  notes?: string
}

/**
 * Has to have the same keys as legalStatuses. The cast in legalItems hides a missing one from the
 * type checker, and the tone would then be undefined.
 */
const toneOf = {
  pending: 'warning',
  in_progress: 'primary',
  done: 'success',
  at_risk: 'destructive',
}

/**
 * Each status is built from the shared table: in_progress becomes the label "In progress" with its
 * icon, the tone 'primary' and the verb "Start". Only three verbs are listed, and any other key
 * reads "Mark as at risk", which is right for at_risk alone. Unlike the expenses, no status names
 * the ones it can be reached from.
 */
export const legalItems = defineRegister({
  id: 'legal-item',
  noun: 'legal item',
  icon: Gavel,
  hint: 'What lawyers and the founders still have to settle.',
  records: companyEntries<LegalItem>('legal_item'),
  fields: [
    { key: 'name', label: 'Item', required: true },
    { key: 'type', label: 'Type', width: 130 },
    { key: 'assignedTo', label: 'Owner', width: 130 },
    { key: 'dueDate', label: 'Due', kind: 'day' },
    {
      key: 'priority',
      label: 'Priority',
      kind: 'choice',
      choices: [
        { value: 'high', label: 'High', tone: 'destructive' },
        { value: 'medium', label: 'Medium', tone: 'warning' },
        { value: 'low', label: 'Low', tone: 'neutral' },
      ],
      initial: 'medium',
      width: 100,
    },
    { key: 'notes', label: 'Notes', kind: 'long', list: 'more' },
    { key: 'status', label: 'Status', list: false, form: false, initial: 'pending' },
  ],
  statuses: {
    column: 'status',
    values: Object.fromEntries(
      Object.entries(legalStatuses).map(([status, { label, icon }]) => [
        status,
        {
          label,
          icon,
          tone: toneOf[status as keyof typeof toneOf] as 'warning',
          verb:
            { pending: 'Put back', in_progress: 'Start', done: 'Mark as done' }[status] ??
            'Mark as at risk',
        },
      ]),
    ),
  },
})

export interface ComplianceRequirement {
  id: string
  requirement: string
  jurisdiction?: string
  /**
   * A key of legalStatuses, stored as plain text.
   */
  status: string
  details?: string
  owner?: string
  deadline?: Day
}

/**
 * Here the status is an ordinary choice in the form, where a legal item moves by status steps with
 * verbs.
 */
export const requirements = defineRegister({
  id: 'requirement',
  noun: 'requirement',
  icon: ScrollText,
  hint: 'What the law asks of the company, by country.',
  records: companyEntries<ComplianceRequirement>('requirement'),
  fields: [
    { key: 'requirement', label: 'Requirement', required: true, isWide: true },
    { key: 'jurisdiction', label: 'Jurisdiction' },
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      choices: choicesOf(legalStatuses),
      initial: 'pending',
    },
    { key: 'owner', label: 'Owner' },
    { key: 'deadline', label: 'Until', kind: 'day' },
    { key: 'details', label: 'Details', kind: 'long' },
  ],
})

/**
 * The keys are what a jurisdiction stores as its risk, and 'low' is the form's preset.
 */
export const complianceRiskLevels = looksOf({
  low: { label: 'Low', hue: 'emerald' },
  medium: { label: 'Medium', hue: 'amber' },
  high: { label: 'High', hue: 'red' },
})

export interface JurisdictionCompliance {
  id: string
  jurisdiction: string
  flag?: string
  keyRequirement?: string
  filings: number
  /**
   * How many of the filings are done, so at most as many as filings; the progress bar relies on
   * that to stay within its full width.
   */
  completed: number
  risk: string
}

export const jurisdictions = defineRegister({
  id: 'jurisdiction',
  noun: 'jurisdiction',
  icon: Globe,
  hint: 'How many filings each country asks for, and how many are done.',
  records: companyEntries<JurisdictionCompliance>('jurisdiction'),
  fields: [
    { key: 'jurisdiction', label: 'Jurisdiction', required: true },
    { key: 'flag', label: 'Flag, as an emoji' },
    { key: 'keyRequirement', label: 'What matters most', isWide: true },
    { key: 'filings', label: 'Filings due', kind: 'number', required: true },
    {
      key: 'completed',
      label: 'Of these, done',
      kind: 'number',
      blank: 0,
      // Both values are turned into numbers first, since as text "10" would count as less than
      // "9". With 4 filings due, 5 done gives the message, while 4 passes.
      check: (done, { filings }) =>
        Number(done) > Number(filings) ? 'More than are due.' : undefined,
    },
    {
      key: 'risk',
      label: 'Risk',
      kind: 'choice',
      choices: choicesOf(complianceRiskLevels),
      initial: 'low',
    },
  ],
})
