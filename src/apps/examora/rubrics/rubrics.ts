/*
 * Defines what a rubric is, supplies the built-in templates and the workspace's stored ones, and
 * turns chosen levels into a score. A rubric is copied into a question by heldRubric and read back
 * from that untyped JSON by readRubric. Criterion ids link the two ends: the levels chosen while
 * grading are looked up by them in rubricShare.
 */
import type { Json } from '#core/data/client.ts'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'
import { entryList } from '../records/entries.ts'

/**
 * One thing that is judged. Its id has to be unique within the rubric, since the chosen levels are
 * keyed by it.
 */
export interface Criterion {
  id: string
  name: string
  description: string
  /** Its share of the whole, in percent. */
  weight: number
}

export interface Rubric {
  id: string
  name: string
  description: string
  type: RubricType
  /**
   * Plays no part in rubricShare, and isn't among what a question keeps.
   */
  maxScore: number
  criteria: Criterion[]
  /**
   * Set on the built-in ones. The stored type leaves it out, so it is absent on the workspace's
   * own.
   */
  isTemplate?: boolean
}

export const rubricTypes = { open_ended: 'Open-Ended', code: 'Code', general: 'General' }
export type RubricType = keyof typeof rubricTypes

/**
 * The values run from 0 to 4, and rubricShare divides by that 4. Changing the top value means
 * changing the divisor too.
 */
export const performanceLevels = [
  { label: 'Excellent', value: 4, description: 'Exceeds expectations' },
  { label: 'Good', value: 3, description: 'Meets expectations' },
  { label: 'Fair', value: 2, description: 'Partially meets expectations' },
  { label: 'Poor', value: 1, description: 'Does not meet expectations' },
  { label: 'Missing', value: 0, description: 'No response or irrelevant' },
]

/**
 * Builds a template from short tuples. Ids follow the position, c1 for the first criterion, so
 * reordering the tuples moves the ids to other criteria.
 */
const template = (
  id: string,
  name: string,
  type: RubricType,
  description: string,
  criteria: readonly (readonly [name: string, weight: number, description: string])[],
): Rubric => ({
  id,
  name,
  type,
  description,
  maxScore: 100,
  isTemplate: true,
  criteria: criteria.map(([title, weight, text], i) => ({
    id: `c${i + 1}`,
    name: title,
    weight,
    description: text,
  })),
})

/**
 * Each set of weights adds up to 100, as the editor demands of a copy: the essay has 35 + 25 + 20
 * + 15 + 5.
 */
export const rubricTemplates: readonly Rubric[] = [
  template(
    'tpl-essay',
    'Essay / Written Response',
    'open_ended',
    'Standard rubric for evaluating written responses',
    [
      ['Content & Accuracy', 35, 'Correctness and depth of the answer'],
      ['Critical Thinking', 25, 'Analysis, reasoning, and insight'],
      ['Clarity & Organization', 20, 'Logical structure and readability'],
      ['Use of Examples', 15, 'Relevant examples and evidence'],
      ['Grammar & Mechanics', 5, 'Spelling, punctuation, and grammar'],
    ],
  ),
  template(
    'tpl-code',
    'Code Review',
    'code',
    'Rubric for evaluating coding challenges and solutions',
    [
      ['Correctness', 30, 'Code produces correct output for all test cases'],
      ['Efficiency', 20, 'Time and space complexity optimization'],
      ['Code Quality', 20, 'Readability, naming conventions, and structure'],
      ['Edge Cases', 15, 'Handling of boundary conditions and errors'],
      ['Best Practices', 15, 'Design patterns, DRY, and clean code principles'],
    ],
  ),
  template(
    'tpl-presentation',
    'Presentation / Video',
    'general',
    'Evaluate verbal and visual presentation skills',
    [
      ['Content Knowledge', 30, 'Depth and accuracy of subject matter'],
      ['Delivery', 25, 'Confidence, pace, and engagement'],
      ['Visual Aids', 20, 'Quality and relevance of slides or demos'],
      ['Q&A Handling', 25, 'Ability to address questions clearly'],
    ],
  ),
]

export const rubricEntries = entryList<Omit<Rubric, 'isTemplate'>>('rubric')

/** Those that come with the app, and the workspace's own. */
export function useRubrics(workspaceId: string): Rubric[] {
  const { rows } = rubricEntries.useList(workspaceId)
  return [...rubricTemplates, ...rows]
}

/** A rubric as a question keeps it. */
export function readRubric(value: unknown): Pick<Rubric, 'name' | 'criteria'> | undefined {
  const { name, criteria } = readObject(value)
  const read = readList(criteria).map(readObject)
  // Without criteria there is nothing to judge by, so the value counts as no rubric at all, even
  // if it has a name.
  if (read.length === 0) return undefined
  return {
    name: readText(name, 'Rubric'),
    criteria: read.map((criterion, i) => ({
      id: readText(criterion.id, `c${i + 1}`),
      name: readText(criterion.name, ''),
      description: readText(criterion.description, ''),
      weight: readNumber(criterion.weight, 0),
    })),
  }
}

/** The levels that somebody chose, as a share of the whole from 0 to 1. */
export function rubricShare(
  criteria: readonly Criterion[],
  levels: Readonly<Record<string, number>>,
): number {
  // Divides by the actual sum, so the weights needn't come to 100 here.
  const whole = criteria.reduce((total, { weight }) => total + weight, 0)
  // A criterion without a chosen level counts as 0. With weights 60 and 40 at levels 4 and 2, this
  // gives 60 + 20 = 80, and 80 / 100 is a share of 0.8.
  const reached = criteria.reduce(
    (total, { id, weight }) => total + (weight * (levels[id] ?? 0)) / 4,
    0,
  )
  // Avoids dividing by zero when there are no criteria or all weights are 0.
  return whole > 0 ? reached / whole : 0
}

/** What a question keeps, so that later changes of a rubric don't reach those who are being graded. */
export const heldRubric = ({ name, criteria }: Rubric) => ({ name, criteria }) as unknown as Json
