import { readDay } from '#lib/day.ts'
import { splitCsvRows } from './splitCsvRows.ts'
import { type Priority, priorities } from './task.ts'

interface TypedTask {
  title: string
  priority?: Priority
  due_date?: string
}

/**
 * One task for each pasted line. A priority or a day (2027-03-04) behind the title is taken as such, and everything
 * else belongs to the title.
 */
export const readTypedTasks = (text: string): TypedTask[] =>
  splitCsvRows(text).flatMap((fields) => {
    const words: string[] = []
    const found: Partial<TypedTask> = {}
    for (const [i, field] of fields.entries()) {
      const priority = i > 0 ? priorities.find((each) => each === field.toLowerCase()) : undefined
      const day = i > 0 && field.length === 10 ? readDay(field) : undefined
      if (priority) found.priority = priority
      else if (day) found.due_date = day
      else if (field) words.push(field)
    }
    const title = words.join(', ').replace(/^[-*•]\s+|^\[[ x]?\]\s+/gi, '')
    return title ? [{ ...found, title }] : []
  })
