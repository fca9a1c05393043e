import { flushSync } from 'react-dom'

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
export function goOnWriting<Line>(
  field: HTMLInputElement,
  lines: readonly Line[],
  at: number,
  [line, next]: readonly [line: Line, next: Line],
  write: (lines: Line[]) => void,
): void {
  if (field.value.trim()) {
    const list = field.closest('[data-line]')!.parentElement
    writeInNew(list, () => write(lines.toSpliced(at, 1, line, next)), at + 1)
  } else {
    // What was erased there is stored first, or it would be as the field goes, and bring the line back.
    flushSync(() => field.blur())
    write(lines.toSpliced(at, 1))
  }
}
