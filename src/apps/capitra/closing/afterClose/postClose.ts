/*
 * Defines what a post-close action is, how its phases and areas look, and the register through
 * which it is stored and edited. The phase table does double duty: its keys are the choices in the
 * form, and its from and until days give the playbook its headings and its current phase. The
 * ranges must therefore stay without gap or overlap, and range has to be changed along with the
 * numbers.
 */
import {
  Banknote,
  Gavel,
  type LucideIcon,
  Megaphone,
  Newspaper,
  Package,
  Rocket,
  Users,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * The keys are stored in the entries and used by the usual actions, so renaming one leaves
 * existing entries without their look.
 */
export const POST_CLOSE_CATEGORIES = looksOf<string, { icon: LucideIcon }>({
  governance: { label: 'Board & Governance', hue: 'purple', icon: Gavel },
  hiring: { label: 'Team & Hiring', hue: 'blue', icon: Users },
  capital: { label: 'Capital Deployment', hue: 'emerald', icon: Banknote },
  product: { label: 'Product & Engineering', hue: 'teal', icon: Package },
  gtm: { label: 'Go-to-Market', hue: 'amber', icon: Megaphone },
  ir: { label: 'Investor Relations', hue: 'rose', icon: Newspaper },
})

/** The first ninety days, without a gap. */
export const POST_CLOSE_PHASES = looksOf<string, { range: string; from: number; until: number }>({
  week1: { label: 'Week 1', range: 'Days 1-7', hue: 'rose', from: 1, until: 7 },
  month1: { label: 'Month 1', range: 'Days 8-30', hue: 'amber', from: 8, until: 30 },
  month2: { label: 'Month 2', range: 'Days 31-60', hue: 'blue', from: 31, until: 60 },
  month3: { label: 'Month 3', range: 'Days 61-90', hue: 'emerald', from: 61, until: 90 },
})

export interface PostCloseAction {
  id: string
  title: string
  /**
   * A key of POST_CLOSE_PHASES. The type is a plain string, so the compiler does not catch a wrong
   * key, and the playbook would put such a row in none of its groups.
   */
  phase: string
  category: string
  /**
   * Set by the form's flag or by the checkbox in the playbook.
   */
  isDone: boolean
  owner?: string
  details?: string
}

/**
 * The initial values have to be keys of the two tables above.
 */
export const postCloseActions = defineRegister({
  id: 'post-close-action',
  noun: 'action',
  icon: Rocket,
  hint: 'What to do with the first ninety days after the money is there.',
  records: roundEntries<PostCloseAction>('post_close_action'),
  fields: [
    { key: 'title', label: 'Action', required: true, isWide: true },
    {
      key: 'phase',
      label: 'When',
      kind: 'choice',
      choices: choicesOf(POST_CLOSE_PHASES),
      initial: 'week1',
      isKept: true,
    },
    {
      key: 'category',
      label: 'Area',
      kind: 'choice',
      choices: choicesOf(POST_CLOSE_CATEGORIES),
      initial: 'governance',
    },
    { key: 'owner', label: 'Who does it' },
    { key: 'details', label: 'Details', kind: 'long' },
    { key: 'isDone', label: 'Done', kind: 'flag' },
  ],
})
