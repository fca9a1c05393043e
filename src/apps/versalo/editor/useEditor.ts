import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { refreshTables } from '#core/data/queries.ts'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import type { ChangeOptions } from '#core/live/keptList.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { putText } from '#core/ui/putText.ts'
import { toast } from '#core/ui/toast.tsx'
import { rowPlaces } from '#lib/databases/model.ts'
import { readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { propagations } from '../parts/repetitions.ts'
import type { QaIssue } from '../qa/runQaChecks.ts'
import { keptSegments, type Segment, type SegmentStatus } from '../records/segments.ts'

type Written = Partial<
  Pick<Segment, 'target_text' | 'status' | 'match_percent' | 'revision_type' | 'notes'>
>

interface EditorOptions {
  translationId: string
  /** The one that it begins with. */
  segmentId?: string
  canEdit: boolean
  propagates: boolean
  /** Missing where all are shown. */
  isShown?: (segment: Segment) => boolean
}

/** Where somebody was in a file: tomorrow they go on there. */
export const placeKey = (translationId: string) => `versalo-place/${translationId}`

/** Words that stand without blanks between them. */
const isUnspaced = (text: string) => /[\u0e00-\u0eff\u3040-\u9fff]/.test(text)

export const segmentIn = (rows: readonly Segment[], id: string | undefined): Segment | undefined =>
  id === undefined ? undefined : rows[rowPlaces(rows).get(id) ?? -1]

/** The segments on screen, the one that is worked on, and everything that can be done to them. */
export function useEditor({
  translationId,
  segmentId,
  canEdit,
  propagates,
  isShown,
}: EditorOptions) {
  const list = useKeptList(keptSegments, translationId)
  const { rows, change } = list
  /** The one that is worked on, and the filter under which somebody went there. */
  const [chosen, setChosen] = useState(() => ({
    id: segmentId ?? (readText(readStored(placeKey(translationId)), '') || undefined),
    isShown,
  }))
  /** What stands in the field that has the keyboard; it is stored after a pause. */
  const typed = useRef<{ id: string; text: string }>(undefined)
  const field = useRef<HTMLTextAreaElement>(null)
  /** Written by a command, so that the field takes it up. */
  const [writes, setWrites] = useState(0)

  // Once it is translated it may no longer pass the filter, and stays until it is left.
  const heldId = chosen.isShown === isShown ? chosen.id : undefined
  const shown = useMemo(
    () => (isShown ? rows.filter((segment) => segment.id === heldId || isShown(segment)) : rows),
    [rows, isShown, heldId],
  )
  const active = segmentIn(rows, chosen.id) ?? shown[0]
  const latest = useRef({ rows, shown, active, isShown })
  latest.current = { rows, shown, active, isShown }
  const goToId = useCallback((id: string) => setChosen({ id, isShown: latest.current.isShown }), [])
  const placeId = chosen.id ?? active?.id
  // Also of whoever only reads: it leads them to a newer version of the file.
  useEffect(() => {
    if (placeId) writeStored(placeKey(translationId), placeId)
  }, [translationId, placeId])

  const write = useCallback(
    (id: string, changed: Written, options?: ChangeOptions) => {
      if (!canEdit) return
      if (id === latest.current.active?.id) goToId(id)
      return change({ changed: new Map([[id, changed]]) }, options).stored
    },
    [change, canEdit, goToId],
  )

  /** What somebody types: no longer what was confirmed, whoever confirmed it. */
  const type = useCallback(
    (id: string, target_text: string, seen?: string) => {
      const segment = segmentIn(latest.current.rows, id)
      if (!segment || segment.status === 'locked' || segment.target_text === target_text) return
      const status: SegmentStatus = target_text ? 'draft' : 'untranslated'
      write(
        id,
        { target_text, status, match_percent: 0, revision_type: 'edit' },
        seen === undefined ? undefined : { seen: new Map([[id, { target_text: seen }]]) },
      )
    },
    [write],
  )

  /** Puts in a text that was found or worked out. */
  const put = useCallback(
    (id: string, target_text: string, also: Written = {}) => {
      const segment = segmentIn(latest.current.rows, id)
      if (!segment || segment.status === 'locked') return false
      typed.current = undefined
      write(id, { target_text, status: 'draft', match_percent: 0, revision_type: 'edit', ...also })
      setWrites((count) => count + 1)
      return true
    },
    [write],
  )

  const goTo = useCallback(
    (segment: Segment | undefined) => segment && goToId(segment.id),
    [goToId],
  )
  const step = useCallback(
    (by: 1 | -1) => {
      const { shown: list, active: from } = latest.current
      const at = list.findIndex(({ id }) => id === from?.id)
      goTo(list[at + by])
    },
    [goTo],
  )

  /** The text as its author sees it, stored if it wasn't. */
  const settled = useCallback(
    (id: string): Segment | undefined => {
      const segment = segmentIn(latest.current.rows, id)
      const own = typed.current?.id === id ? typed.current.text : undefined
      if (!segment || own === undefined || own === segment.target_text) return segment
      type(id, own)
      typed.current = undefined
      setWrites((count) => count + 1)
      return { ...segment, target_text: own, status: 'draft' }
    },
    [type],
  )

  const propagate = useCallback(
    (repeated: readonly { id: string; text: string }[]) => {
      const changed = repeated.map(({ id, text }): [string, Written] => [
        id,
        { target_text: text, status: 'translated', match_percent: 100, revision_type: 'propagate' },
      ])
      change({ changed: new Map(changed) }, { givesWay: true })
      toast.success(`Filled ${plural(repeated.length, 'repetition')}`)
    },
    [change],
  )

  /** Confirms the very words on screen, and fills the empty repetitions with them. */
  const confirm = useCallback(
    (id: string) => {
      const segment = settled(id)
      if (!segment || segment.status === 'locked') return
      if (segment.status !== 'confirmed') {
        const seen = new Map([[id, { target_text: segment.target_text }]])
        // The next sentence often resembles this one.
        write(id, { status: 'confirmed' }, { seen, isOne: true })?.then(
          () => refreshTables(['versalo_translation_memory']),
          () => {},
        )
      }
      if (!propagates || !segment.target_text.trim()) return
      const repeated = propagations(latest.current.rows, { ...segment, status: 'confirmed' })
      if (repeated.length) propagate(repeated)
    },
    [settled, write, propagates, propagate],
  )

  const setStatus = useCallback(
    (chosen: readonly string[], status: SegmentStatus) => {
      // Nobody can have translated or confirmed what isn't there.
      const isEmpty = status === 'untranslated' || status === 'locked'
      const ids = chosen.filter((id) => settled(id)?.target_text.trim() || isEmpty)
      if (ids.length < chosen.length) toast.info('What is empty isn’t translated yet')
      if (ids.length === 0) return
      const changed = new Map(ids.map((id) => [id, { status }]))
      change({ changed }, ids.length > 1 ? { givesWay: true } : undefined)
    },
    [settled, change],
  )

  const toggleLock = useCallback(
    (id: string) => {
      const segment = segmentIn(latest.current.rows, id)
      if (!segment) return
      const open = segment.target_text ? 'translated' : 'untranslated'
      const before = (segment.open_status as SegmentStatus | null) ?? open
      setStatus([id], segment.status === 'locked' ? before : 'locked')
    },
    [setStatus],
  )

  return {
    list,
    segments: rows,
    /** With the words that are being typed, which are stored after a pause. */
    asTyped(): readonly Segment[] {
      const own = typed.current
      if (!own) return latest.current.rows
      return latest.current.rows.map((segment) =>
        segment.id === own.id ? { ...segment, target_text: own.text } : segment,
      )
    },
    shown,
    active,
    typed,
    field,
    writes,
    /** Puts a term or a tag where somebody writes. */
    insert(text: string) {
      const own = field.current
      if (!own || own.disabled) return
      const before = own.value.slice(0, own.selectionStart)
      const isWord = /^[\p{L}\p{N}]/u.test(text) && /[\p{L}\p{N},.;:]$/u.test(before)
      putText(own, isWord && !isUnspaced(text) ? ` ${text}` : text)
    },
    goTo,
    goToId,
    goToNext: () => step(1),
    goToPrev: () => step(-1),
    type,
    put,
    confirm,
    propagate,
    setStatus,
    /** Mends what a check found, unless somebody wrote since. */
    fix(id: string, { fixed, checked }: Pick<QaIssue, 'fixed' | 'checked'>) {
      if (fixed === undefined) return
      if (settled(id)?.target_text === checked) put(id, fixed)
      else toast.info('The translation was changed since. It is checked again.')
    },
    toggleLock,
    saveNote: (id: string, notes: string) => write(id, { notes }),
    copySource(id: string) {
      const segment = segmentIn(rows, id)
      if (segment) put(id, segment.source_text)
    },
  }
}

export type Editor = ReturnType<typeof useEditor>
