import { readList, readNumber, readObject, readText } from '../read.ts'
import { mergeSettings } from './mergeBlocks.ts'

/** How a campaign tries several subject lines. */
export interface SubjectTest {
  is_on: boolean
  /** Beside the campaign's own subject. */
  subjects: string[]
  sample_percent: number
  hours: number
  criteria: string
}

/** More lines than these, beside the campaign's own, say nothing about any of them. */
export const mostSubjects = 3

export function readTest(config: unknown): SubjectTest {
  const { is_on, subjects, sample_percent, hours, criteria } = readObject(config)
  return {
    is_on: is_on === true,
    subjects: readList(subjects).filter((subject) => typeof subject === 'string'),
    sample_percent: readNumber(sample_percent, 20),
    hours: readNumber(hours, 4),
    criteria: readText(criteria, 'open_rate'),
  }
}

/** What two people made of the same test, `opened` being what both began with. A line that either wrote stays. */
export function mergeTest(opened: SubjectTest, own: SubjectTest, theirs: SubjectTest): SubjectTest {
  const isNew = (subject: string) => subject !== '' && !opened.subjects.includes(subject)
  const subjects = [
    ...own.subjects.filter((subject) => isNew(subject) || theirs.subjects.includes(subject)),
    ...theirs.subjects.filter((subject) => isNew(subject) && !own.subjects.includes(subject)),
  ]
  return { ...mergeSettings(opened, own, theirs), subjects: subjects.slice(0, mostSubjects) }
}
