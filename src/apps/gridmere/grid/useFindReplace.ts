import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { type Cells, cellOf, type LinkedTables } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import {
  type FindMatch,
  type FindOptions,
  findByExpression,
  findMatches,
  replaceAllIn,
  replaceAt,
  searchedText,
} from './findMatches.ts'

interface FindInput {
  properties: readonly PropertyRecord[]
  rows: readonly RowRecord[]
  linked: LinkedTables
  /** Writes many cells as one change. */
  writeCells: (cells: ReadonlyMap<string, Cells>, description: string) => Promise<void>
}

const closed = { isOpen: false, showReplace: false, query: '', replaceValue: '', index: 0 }
const noOptions: FindOptions = { caseSensitive: false, wholeWord: false, useRegex: false }
const noMatches: FindMatch[] = []

export const keyOf = ({ rowId, colId }: Pick<FindMatch, 'rowId' | 'colId'>) => `${rowId}:${colId}`

/** Searching the open tab, stepping through what was found, and replacing it. */
export function useFindReplace({ properties, rows, linked, writeCells }: FindInput) {
  const [state, setState] = useState(closed)
  const [options, setOptions] = useState(noOptions)
  const { isOpen, query, replaceValue, index } = state
  const change = (next: Partial<typeof closed>) => setState((held) => ({ ...held, ...next }))
  // Typing goes first; a long table is searched right after it.
  const searched = useDeferredValue(query)

  const texts = useMemo(
    () =>
      isOpen && searched && !options.useRegex
        ? findMatches({ rows, properties, linked }, searched, options)
        : noMatches,
    [isOpen, searched, rows, properties, linked, options],
  )
  const [byExpression, setByExpression] = useState<FindMatch[] | undefined>(noMatches)
  useEffect(() => {
    if (!isOpen || !searched || !options.useRegex) return setByExpression(noMatches)
    const ended = new AbortController()
    findByExpression({ rows, properties, linked }, searched, options, ended.signal)
      .then((found) => !ended.signal.aborted && setByExpression(found))
      .catch((error) => console.error('Failed to search by an expression:', error))
    return () => ended.abort()
  }, [isOpen, searched, rows, properties, linked, options])
  const matches = options.useRegex ? (byExpression ?? noMatches) : texts
  const matchedCells = useMemo(() => new Set(matches.map(keyOf)), [matches])
  const currentMatchIndex = Math.min(index, Math.max(matches.length - 1, 0))
  const current = matches[currentMatchIndex]

  const propertyOf = (match: FindMatch) => properties.find(({ id }) => id === match.colId)!
  /** What a cell becomes with another text; nothing where its column can't read that. */
  const valueFor = (match: FindMatch, text: string) =>
    text === '' ? null : ownWriting.read(propertyOf(match), text)
  const textAt = (match: FindMatch) => {
    const row = rows[match.rowIndex]
    return searchedText(propertyOf(match), row && cellOf(row, match.colId), linked)
  }
  const step = (by: number) => {
    if (matches.length)
      change({ index: (currentMatchIndex + by + matches.length) % matches.length })
  }

  return {
    ...state,
    options,
    currentMatchIndex,
    matches,
    /** The expression would have kept the page waiting. */
    isTooSlow: options.useRegex && byExpression === undefined,
    matchedCells,
    current,
    activeMatchKey: current && keyOf(current),
    open: (showReplace = false) => change({ isOpen: true, showReplace }),
    close: () => setState(closed),
    setQuery: (next: string) => change({ query: next, index: 0 }),
    setReplaceValue: (next: string) => change({ replaceValue: next }),
    setShowReplace: (showReplace: boolean) => change({ showReplace }),
    toggleOption(name: keyof FindOptions) {
      setOptions((held) => ({ ...held, [name]: !held[name] }))
      change({ index: 0 })
    },
    goToNext: () => step(1),
    goToPrev: () => step(-1),
    /** False where the column can't hold what the cell would become. */
    async replaceCurrent(): Promise<boolean> {
      if (!current) return true
      const value = valueFor(current, replaceAt(textAt(current), current, replaceValue))
      if (value === undefined) return false
      if (currentMatchIndex === matches.length - 1) change({ index: 0 })
      await writeCells(new Map([[current.rowId, { [current.colId]: value }]]), 'Replace')
      return true
    },
    /** Stores all replacements as one change, and tells how many cells could not take theirs. */
    async replaceAll(): Promise<{ replaced: number; unread: number }> {
      const cells = new Map<string, Cells>()
      const done = new Set<string>()
      let unread = 0
      for (const match of matches) {
        if (done.has(keyOf(match))) continue
        done.add(keyOf(match))
        const value = valueFor(match, replaceAllIn(textAt(match), searched, options, replaceValue))
        if (value === undefined) unread += 1
        else cells.set(match.rowId, { ...cells.get(match.rowId), [match.colId]: value })
      }
      await writeCells(cells, `Replace "${searched}"`)
      change({ index: 0 })
      return { replaced: done.size - unread, unread }
    },
  }
}

export type FindReplace = ReturnType<typeof useFindReplace>
