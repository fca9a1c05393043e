import { type DayOrder, readCellDay } from '../tables/dayText.ts'
import { splitCsvRows } from './splitCsvRows.ts'
import { type Priority, priorities } from './task.ts'

interface TypedTask {
  title: string
  priority?: Priority
  due_date?: string
  /** Of a line that is too long for a title. */
  description?: string
}

const longestTitle = 1000
/** Written out in figures, with its whole year: "12/3" may be a size. */
const isDay = /^(?:\d{4}-\d\d-\d\d|\d{1,2}([./-])\d{1,2}\1\d{4})$/

/** Quotes keep a field together only as tables have them: 3" screws are no reason to swallow the next line. */
const rowsOf = (text: string) =>
  /(^|,)\s*"/m.test(text) && text.split('"').length % 2 === 1
    ? splitCsvRows(text)
    : text.split(/\r?\n/).map((line) => line.split(',').map((field) => field.trim()))

/**
 * One task for each pasted line. A priority or a day (2027-03-04, 04.03.2027) behind the title is taken as such, and everything
 * else belongs to the title.
 */
export const readTypedTasks = (text: string, order: DayOrder = 'day-first'): TypedTask[] =>
  rowsOf(text).flatMap((fields) => {
    const words: string[] = []
    const found: Partial<TypedTask> = {}
    for (const [i, field] of fields.entries()) {
      const priority = i > 0 ? priorities.find((each) => each === field.toLowerCase()) : undefined
      const day = i > 0 && isDay.test(field) ? readCellDay(field, order) : undefined
      if (priority) found.priority = priority
      else if (day) found.due_date = day
      else if (field) words.push(field)
    }
    const title = words.join(', ').replace(/^(?:[-*•]\s+)?(?:\[[ x]?\]\s+)?/i, '')
    if (title.length > longestTitle) {
      return [{ ...found, title: `${title.slice(0, longestTitle - 1)}…`, description: title }]
    }
    return title ? [{ ...found, title }] : []
  })
