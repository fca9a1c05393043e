/*
 * Defines the three registers behind the closing papers: documents, investors' papers and
 * conditions, each with its record type, choices and form fields. The components beside it read
 * the same tables for headings, badges and buttons, so a key in a table is at once a stored value,
 * a choice and a lookup key. Records hold status, type and category as plain strings, so the types
 * don't catch a value that has no entry in its table. nextCondition adds the one rule of movement,
 * turning the condition statuses into a ring.
 */
import {
  CircleDashed,
  ClipboardCheck,
  Eye,
  FileStack,
  FileText,
  FolderCheck,
  type LucideIcon,
  PenLine,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import { itemsField, linesField } from '../../parts/listFields.tsx'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

type Icon = { icon: LucideIcon }

/**
 * The keys are typed as string, so any record's status may be looked up, but the result has to be
 * asserted or reached through lookOf. ClosingTracker draws its status buttons from these entries,
 * in their order.
 */
export const closingDocumentStatuses = looksOf<string, Icon>({
  not_started: { label: 'Not started', hue: 'muted', icon: CircleDashed },
  drafting: { label: 'Drafting', hue: 'blue', icon: FileText },
  review: { label: 'In review', hue: 'amber', icon: Eye },
  signed: { label: 'Signed', hue: 'emerald', icon: PenLine },
})

/**
 * The tracker groups its documents by these keys, and usualDocuments uses them for its types.
 */
export const documentTypes = {
  agreement: { label: 'Agreements' },
  corporate: { label: 'Corporate' },
  disclosure: { label: 'Disclosure' },
  ancillary: { label: 'Ancillary' },
}

export interface ClosingDocument {
  id: string
  name: string
  type: string
  status: string
  assignee?: string
  dueDate?: Day
  notes?: string
}

/**
 * An initial value has to be a key of the table that its choices come from. usualDocuments sets
 * not_started by itself, so a change of the starting status has to be made there too.
 */
export const closingDocuments = defineRegister({
  id: 'closing-document',
  noun: 'document',
  icon: FileStack,
  hint: 'Each paper of the closing, from the draft to the signature.',
  records: roundEntries<ClosingDocument>('closing_document'),
  fields: [
    { key: 'name', label: 'Document', required: true, isWide: true },
    {
      key: 'type',
      label: 'Kind',
      kind: 'choice',
      choices: choicesOf(documentTypes),
      initial: 'agreement',
      isKept: true,
    },
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      choices: choicesOf(closingDocumentStatuses),
      initial: 'not_started',
    },
    { key: 'assignee', label: 'Who writes it' },
    { key: 'dueDate', label: 'Due', kind: 'day' },
    { key: 'notes', label: 'Notes', kind: 'long' },
  ],
})

/**
 * The investor's card falls back to the raw entityType if it finds no label here, so a record with
 * an unknown key still shows something.
 */
export const entityTypes = {
  fund: { label: 'Fund' },
  company: { label: 'Company' },
  individual: { label: 'Individual' },
  family_trust: { label: 'Family trust' },
  special_purpose: { label: 'Special purpose vehicle' },
}

/** The papers that one investor has to bring. */
export interface InvestorDocumentCollection {
  id: string
  investorId: string
  entityType: string
  /**
   * The register's form offers the name alone; received is changed by the checkboxes on the card.
   */
  items?: { id: string; name: string; received: boolean }[]
  /**
   * A single entry is enough for the card to read as flagged, whatever was received.
   */
  flags?: string[]
}

/**
 * The investorId field has no choices here; InvestorPapers runs the register through
 * useWithInvestors before it is edited. It also finds the paper list by the key items to give it a
 * starting value, so renaming that key would quietly lose the usual papers.
 */
export const investorPapers = defineRegister({
  id: 'investor-papers',
  noun: 'investor’s papers',
  plural: 'papers of investors',
  icon: FolderCheck,
  hint: 'Who invests has to show who they are. Collect it before the money comes.',
  records: roundEntries<InvestorDocumentCollection>('investor_papers'),
  fields: [
    { key: 'investorId', label: 'Investor', kind: 'choice', required: true },
    {
      key: 'entityType',
      label: 'Invests as',
      kind: 'choice',
      choices: choicesOf(entityTypes),
      initial: 'fund',
    },
    itemsField('Paper', [{ key: 'name', label: 'Paper' }], {
      key: 'items',
      label: 'What they bring',
    }),
    linesField({ key: 'flags', label: 'Red flags' }),
  ],
})

/**
 * ConditionList tests for satisfied and waived by name to tell what is settled, so those two keys
 * can't be renamed here alone.
 */
export const closingConditionStatuses = looksOf({
  open: { label: 'Open', hue: 'muted' },
  in_progress: { label: 'In progress', hue: 'blue' },
  satisfied: { label: 'Satisfied', hue: 'emerald' },
  waived: { label: 'Waived', hue: 'amber' },
})
/**
 * The key order is the order of the presses: open, in_progress, satisfied, waived. Moving an entry
 * in the table changes what a press does.
 */
const cycle = Object.keys(closingConditionStatuses) as (keyof typeof closingConditionStatuses)[]
/**
 * The remainder closes the ring: waived is at index 3, and (3 + 1) % 4 is 0, which is open. An
 * unknown status gives an index of -1, and (-1 + 1) % 4 is 0 too, so it also goes to open.
 */
export const nextCondition = (status: string): keyof typeof closingConditionStatuses =>
  cycle[(cycle.indexOf(status as (typeof cycle)[number]) + 1) % cycle.length] ?? 'open'

export const conditionCategories = {
  legal: { label: 'Legal' },
  financial: { label: 'Financial' },
  regulatory: { label: 'Regulatory' },
  commercial: { label: 'Commercial' },
}

/** What has to be so before the round may close. */
export interface RoundCondition {
  id: string
  condition: string
  category: string
  status: string
  responsibleParty?: string
  targetDate?: Day
  notes?: string
}

export const closingConditions = defineRegister({
  id: 'closing-condition',
  noun: 'condition',
  icon: ClipboardCheck,
  hint: 'What has to be so before the round may close.',
  records: roundEntries<RoundCondition>('closing_condition'),
  fields: [
    { key: 'condition', label: 'Condition', required: true, isWide: true },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: choicesOf(conditionCategories),
      initial: 'legal',
      isKept: true,
    },
    {
      key: 'status',
      label: 'Status',
      kind: 'choice',
      choices: choicesOf(closingConditionStatuses),
      initial: 'open',
    },
    { key: 'responsibleParty', label: 'Who sees to it' },
    { key: 'targetDate', label: 'Until', kind: 'day' },
    { key: 'notes', label: 'Notes', kind: 'long' },
  ],
})
