/*
 * Keeps a person's choices for the board: which fields a card shows, how lanes are split, and a
 * limit for each stage. Whatever was stored passes through readPrefs, which replaces or drops what
 * it can't use. The setters write the whole object again, with one part changed.
 */
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { readList, readObject, readOneOf } from '#lib/read.ts'

export const cardFields = [
  { key: 'company', label: 'Company' },
  { key: 'labels', label: 'Labels' },
  { key: 'priority', label: 'Priority' },
  { key: 'warning', label: 'Warning' },
  { key: 'engagement', label: 'Engagement' },
  { key: 'close', label: 'Close date' },
] as const
export type CardField = (typeof cardFields)[number]['key']
const allFields = cardFields.map(({ key }) => key)

export const lanes = ['none', 'label', 'outcome', 'engagement'] as const
export type Lane = (typeof lanes)[number]

interface BoardPrefs {
  visibleCardFields: CardField[]
  swimlaneMode: Lane
  /** How many deals a stage should hold at most, by its id. */
  wipLimits: Record<string, number>
}

/**
 * A missing list of fields means all of them, but an empty one stays empty. Unknown keys fall out,
 * and the rest take the order of cardFields. Limits that aren't numbers above zero are dropped.
 */
const readPrefs = (stored: unknown): BoardPrefs => {
  const { visibleCardFields, swimlaneMode, wipLimits } = readObject(stored)
  const shown = readList(visibleCardFields)
  return {
    visibleCardFields: Array.isArray(visibleCardFields)
      ? allFields.filter((key) => shown.includes(key))
      : allFields,
    swimlaneMode: readOneOf(swimlaneMode, lanes, 'none'),
    wipLimits: Object.fromEntries(
      Object.entries(readObject(wipLimits)).flatMap(([id, limit]) =>
        typeof limit === 'number' && limit > 0 ? [[id, limit]] : [],
      ),
    ),
  }
}

/** How somebody likes their board, on this device. */
export function useBoardPrefs(userId: string) {
  const [prefs, setPrefs] = useStoredValue(`dealwright-board-${userId}`, readPrefs)
  const { visibleCardFields: shown, wipLimits } = prefs
  return {
    ...prefs,
    // A field switched on again goes to the end of the list; readPrefs puts it back in its place.
    toggleCardField: (key: CardField) =>
      setPrefs({
        ...prefs,
        visibleCardFields: shown.includes(key)
          ? shown.filter((each) => each !== key)
          : [...shown, key],
      }),
    setSwimlaneMode: (swimlaneMode: Lane) => setPrefs({ ...prefs, swimlaneMode }),
    /** Without a limit, the stage's own goes. */
    setWipLimit(stageId: string, limit: number | undefined) {
      // Taking the old entry out first lets undefined, and 0 too, remove the limit.
      const { [stageId]: _, ...others } = wipLimits
      setPrefs({ ...prefs, wipLimits: limit ? { ...others, [stageId]: limit } : others })
    },
  }
}
