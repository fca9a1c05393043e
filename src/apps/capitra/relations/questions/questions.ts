/*
 * Defines four registers for preparing investor talks (objections, questions, diligence answers
 * and personas), with their record types, form fields and look tables. A look table maps a stored
 * key to its label and hue, often with an icon. choicesOf turns the same table into the options of
 * a form field, so what is stored and what is offered share one source. The views and the starter
 * lists in guidance.ts rely on these keys.
 */
import {
  Banknote,
  Building2,
  Clock,
  Cpu,
  FileCheck,
  Gavel,
  Globe,
  type LucideIcon,
  MessageCircleQuestion,
  Package,
  PenLine,
  Shield,
  ShieldQuestion,
  Swords,
  UserRound,
  Users,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { linesField } from '../../parts/listFields.tsx'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { companyEntries, roundEntries } from '../../records/entries.ts'

/**
 * What a look carries beyond its label and hue, in the tables that have icons.
 */
type Icon = { icon: LucideIcon }

/**
 * Entries store the key and not the label. A label can be reworded freely, while a renamed key
 * leaves the entries already stored under it without a look.
 */
export const OBJECTION_CATEGORIES = looksOf<string, Icon>({
  market: { label: 'Market & TAM', hue: 'blue', icon: Globe },
  product: { label: 'Product & Tech', hue: 'purple', icon: Package },
  team: { label: 'Team & Execution', hue: 'amber', icon: Users },
  financials: { label: 'Financials & Unit Economics', hue: 'emerald', icon: Banknote },
  competition: { label: 'Competition & Defensibility', hue: 'rose', icon: Swords },
  timing: { label: 'Timing & Risk', hue: 'teal', icon: Clock },
})
/**
 * These looks have a label and a hue but no icon, so the table needs no type arguments.
 */
export const OBJECTION_DIFFICULTY = looksOf({
  easy: { label: 'Easy', hue: 'emerald' },
  medium: { label: 'Medium', hue: 'amber' },
  hard: { label: 'Hard', hue: 'red' },
})

/**
 * In the form only the objection itself is required. Category and difficulty start with a value,
 * and the answer may come later.
 */
export interface Objection {
  id: string
  objection: string
  /**
   * A key of OBJECTION_CATEGORIES. The plain string type doesn't enforce that.
   */
  category: string
  difficulty: string
  response?: string
  /**
   * A list and not one text, which is why the form edits it through linesField.
   */
  proof?: string[]
}

/**
 * Each `initial` has to be a key of the table that its `choices` come from, here 'market' and
 * 'medium'.
 */
export const objections = defineRegister({
  id: 'objection',
  noun: 'objection',
  icon: ShieldQuestion,
  hint: 'What investors hold against you, each with the answer that you found best.',
  records: companyEntries<Objection>('objection'),
  fields: [
    { key: 'objection', label: 'What they say', required: true, isWide: true },
    {
      key: 'category',
      label: 'Subject',
      kind: 'choice',
      choices: choicesOf(OBJECTION_CATEGORIES),
      initial: 'market',
    },
    {
      key: 'difficulty',
      label: 'How hard to answer',
      kind: 'choice',
      choices: choicesOf(OBJECTION_DIFFICULTY),
      initial: 'medium',
    },
    { key: 'response', label: 'Your answer', kind: 'long' },
    linesField({ key: 'proof', label: 'What proves it' }),
  ],
})

/**
 * Serves twice, as the options of the form and as the groups of the question bank. Some keys also
 * occur in OBJECTION_CATEGORIES with another look: market is amber here and blue there, so the
 * tables can't stand in for each other.
 */
export const QUESTION_CATEGORIES = looksOf<string, Icon>({
  financials: { label: 'Financials', hue: 'emerald', icon: Banknote },
  product: { label: 'Product', hue: 'blue', icon: Package },
  team: { label: 'Team', hue: 'purple', icon: Users },
  market: { label: 'Market', hue: 'amber', icon: Globe },
  technology: { label: 'Technology', hue: 'teal', icon: Cpu },
  competition: { label: 'Competition', hue: 'rose', icon: Swords },
  governance: { label: 'Governance', hue: 'indigo', icon: Gavel },
})
/** As stars. */
export const QUESTION_FREQUENCY = {
  very_common: { label: 'Very Common', stars: 3 },
  common: { label: 'Common', stars: 2 },
  occasional: { label: 'Occasional', stars: 1 },
} as const

export interface InvestorQuestion {
  id: string
  question: string
  category: string
  /**
   * A key of QUESTION_FREQUENCY. The question bank shows an unknown one as common.
   */
  frequency: string
  /**
   * Missing or empty means still open, and the question bank leaves it out of the answered count.
   */
  answer?: string
}

/**
 * A new question starts as 'common', the same key that the stars fall back to.
 */
export const questions = defineRegister({
  id: 'question',
  noun: 'question',
  icon: MessageCircleQuestion,
  hint: 'What investors ask, with the answer that everyone on the team gives.',
  records: companyEntries<InvestorQuestion>('question'),
  fields: [
    { key: 'question', label: 'Question', required: true, isWide: true },
    {
      key: 'category',
      label: 'Subject',
      kind: 'choice',
      choices: choicesOf(QUESTION_CATEGORIES),
      initial: 'financials',
    },
    {
      key: 'frequency',
      label: 'How often',
      kind: 'choice',
      choices: choicesOf(QUESTION_FREQUENCY),
      initial: 'common',
    },
    { key: 'answer', label: 'Your answer', kind: 'long' },
  ],
})

/**
 * A set of keys of its own: 'financial', 'technical' and 'legal' don't occur in
 * QUESTION_CATEGORIES.
 */
export const DD_CATEGORIES = looksOf<string, Icon>({
  financial: { label: 'Financial', hue: 'emerald', icon: Banknote },
  legal: { label: 'Legal & Compliance', hue: 'blue', icon: Gavel },
  technical: { label: 'Technology & IP', hue: 'violet', icon: Cpu },
  team: { label: 'Team & Organization', hue: 'amber', icon: Users },
  market: { label: 'Market & Competition', hue: 'rose', icon: Globe },
  governance: { label: 'Governance & Structure', hue: 'cyan', icon: Building2 },
})
export const DD_RESPONSE_READINESS = looksOf<string, Icon>({
  ready: { label: 'Ready', hue: 'emerald', icon: FileCheck },
  draft: { label: 'Draft', hue: 'amber', icon: PenLine },
  pending: { label: 'Pending', hue: 'rose', icon: Clock },
})

export interface DiligenceAnswer {
  id: string
  question: string
  category: string
  /**
   * A key of DD_RESPONSE_READINESS. It is set by hand in the form and doesn't follow from whether
   * `answer` is filled.
   */
  readiness: string
  owner?: string
  answer?: string
  /** Where it is proved, such as a file of the data room. */
  document?: string
}

/**
 * The entries come from roundEntries, where the other three registers here use companyEntries.
 * Changing that call changes where the answers are read from and kept.
 */
export const diligenceAnswers = defineRegister({
  id: 'dd-answer',
  noun: 'answer',
  icon: Shield,
  hint: 'Prepare what diligence will ask for, so that no request waits for a day.',
  records: roundEntries<DiligenceAnswer>('dd_answer'),
  fields: [
    { key: 'question', label: 'What they ask for', required: true, isWide: true },
    {
      key: 'category',
      label: 'Subject',
      kind: 'choice',
      choices: choicesOf(DD_CATEGORIES),
      initial: 'financial',
      isKept: true,
    },
    {
      key: 'readiness',
      label: 'State',
      kind: 'choice',
      choices: choicesOf(DD_RESPONSE_READINESS),
      initial: 'pending',
    },
    { key: 'owner', label: 'Who answers' },
    { key: 'document', label: 'Document' },
    { key: 'answer', label: 'Answer', kind: 'long' },
  ],
})

/** A kind of investor, and how to speak with them. */
export interface InvestorPersona {
  /**
   * The name is the only field that the form requires, so whoever reads a persona has to reckon
   * with a missing summary or list.
   */
  id: string
  name: string
  summary?: string
  motivations?: string[]
  questions?: string[]
  approach?: string[]
  avoid?: string[]
}

/**
 * The four lists are shown as boxes in Personas.tsx, under titles with the same wording as these
 * labels.
 */
export const personas = defineRegister({
  id: 'persona',
  noun: 'persona',
  icon: UserRound,
  hint: 'The kinds of investors that you meet, and how to speak with each.',
  records: companyEntries<InvestorPersona>('persona'),
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'summary', label: 'In a sentence', isWide: true },
    linesField({ key: 'motivations', label: 'What moves them' }),
    linesField({ key: 'questions', label: 'What they ask' }),
    linesField({ key: 'approach', label: 'How to speak with them' }),
    linesField({ key: 'avoid', label: 'What to leave out' }),
  ],
})
