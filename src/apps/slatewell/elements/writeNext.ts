import { flushSync } from 'react-dom'
import { type ContentRow, textOf } from './contentRows.ts'

/** Adds a line to a list, the last one unless told otherwise, and goes on writing in it. */
export function writeInNew(list: Element | null, add: () => void, at?: number): void {
  flushSync(add)
  const lines = [...(list?.querySelectorAll('[data-line]') ?? [])]
  const field = lines
    .at(at ?? -1)
    ?.querySelector<HTMLInputElement>('input:not([type=checkbox]), textarea')
  field?.focus()
  field?.select()
}

/** Enter in a line of a list begins the next one; in an empty one it ends the list. */
export function goOnWriting<Line extends string | ContentRow>(
  field: HTMLInputElement,
  at: number,
  next: Line,
  now: () => readonly Line[],
  write: (lines: Line[]) => void,
): void {
  const list = field.closest('[data-line]')!.parentElement
  const isBlank = !field.value.trim()
  // What was written is stored first, where it belongs by now: a colleague may have added a line above.
  flushSync(() => field.blur())
  const line = now()[at]
  if (!isBlank) writeInNew(list, () => write(now().toSpliced(at + 1, 0, next)), at + 1)
  else if (line !== undefined && !(typeof line === 'string' ? line : textOf(line, 'text')).trim()) {
    write(now().toSpliced(at, 1))
  }
}
