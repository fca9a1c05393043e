/*
 * Builds the list of starts that the dialog for new boards shows: a blank one first, then one for
 * each template in the order of boardTemplates. The lower-case category ties the parts together,
 * as it picks the background of the card and is what the filter compares. Descriptions are looked
 * up by template id.
 */
import { boardTemplates } from '../templates/templates.ts'

export interface BoardStart {
  id: string
  title: string
  description: string
  /**
   * Lower case, to equal an id in startCategories. Empty for the blank board, which belongs to no
   * group.
   */
  category: string
  /** In which its card shows. */
  bgGradient: string
  /** What the model is asked for, where it writes the words. */
  aiPrompt?: string
}

/**
 * "all" is no category of any start; the dialog treats it as no filter. The other ids must equal
 * the lower-case categories of the templates, or their filter finds nothing.
 */
export const startCategories = [
  { id: 'all', label: 'All' },
  { id: 'think', label: 'Think' },
  { id: 'plan', label: 'Plan' },
  { id: 'review', label: 'Review' },
  { id: 'explain', label: 'Explain' },
] as const

/**
 * Needs a key for every template category in lower case, since the card takes its background from
 * here.
 */
const grounds = {
  think: 'linear-gradient(135deg, #fef3c7, #fde68a)',
  plan: 'linear-gradient(135deg, #dbeafe, #bfdbfe)',
  review: 'linear-gradient(135deg, #dcfce7, #bbf7d0)',
  explain: 'linear-gradient(135deg, #f3e8ff, #e9d5ff)',
}

/**
 * Keyed by template id. A template without an entry still gets its card, with an empty
 * description.
 */
const descriptions: Record<string, string> = {
  'mind-map': 'From one idea to all that belongs to it',
  brainstorm: 'Room for many ideas at once',
  swot: 'Strengths, weaknesses, opportunities and threats',
  impact: 'What to do first, and what to leave',
  kanban: 'What is to do, in work and done',
  timeline: 'Steps along a year',
  week: 'What happens on which day',
  meeting: 'Agenda, notes, decisions and next steps',
  lean: 'A business on one page',
  retro: 'What went well, and what to change',
  'start-stop': 'What to begin, end and keep',
  process: 'Steps and decisions from start to end',
  organization: 'Who belongs to whom',
  journey: 'What customers go through, step by step',
}

/** What a new board can begin with. */
export const boardStarts: readonly BoardStart[] = [
  {
    id: 'blank',
    title: 'Blank board',
    description: 'An empty canvas',
    category: '',
    bgGradient: 'linear-gradient(135deg, var(--muted), var(--accent))',
  },
  ...boardTemplates.map(({ id, name, category }): BoardStart => {
    // "Plan" becomes "plan", which finds both its ground and its filter. The cast means that the
    // compiler won't notice a new category that has no ground.
    const group = category.toLowerCase() as keyof typeof grounds
    return {
      id,
      title: name,
      description: descriptions[id] ?? '',
      category: group,
      bgGradient: grounds[group],
    }
  }),
]
