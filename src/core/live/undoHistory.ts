/** One step that can be taken back, and done again where it knows how. */
interface UndoAction<Kind extends string = string> {
  type?: Kind
  description: string
  undo: () => unknown
  redo?: () => unknown
  /** False where nobody would see what happens, such as in an app that was left. */
  isOpen?: () => boolean
}

export interface UndoEntry<Kind extends string = string> extends UndoAction<Kind> {
  id: string
  timestamp: number
}

interface Stacks<Kind extends string> {
  undo: readonly UndoEntry<Kind>[]
  redo: readonly UndoEntry<Kind>[]
  running?: 'undo' | 'redo'
}

/** What can be taken back, the newest last. Each entry knows by itself how to revert its change. */
export function openUndoHistory<Kind extends string = string>(most = 50) {
  let stacks: Stacks<Kind> = { undo: [], redo: [] }
  const listeners = new Set<() => void>()
  const set = (next: Partial<Stacks<Kind>>) => {
    stacks = { ...stacks, ...next }
    for (const listener of listeners) listener()
  }
  const without = (list: readonly UndoEntry<Kind>[], id: string) =>
    list.filter((each) => each.id !== id)
  const newest = (way: 'undo' | 'redo') => stacks[way].findLast(({ isOpen }) => isOpen?.() ?? true)

  /** Takes back the newest step, or one that is named, and answers with it. */
  async function run(way: 'undo' | 'redo', id?: string): Promise<UndoEntry<Kind> | undefined> {
    const entry = id ? stacks[way].find((each) => each.id === id) : newest(way)
    if (!entry || stacks.running) return undefined
    set({ running: way })
    try {
      await entry[way]?.()
      const undo = without(stacks.undo, entry.id)
      const redo = without(stacks.redo, entry.id)
      set(
        way === 'undo'
          ? { undo, redo: entry.redo ? [...redo, entry] : redo }
          : { undo: [...undo, entry], redo },
      )
      return entry
    } finally {
      set({ running: undefined })
    }
  }

  return {
    stacks: () => stacks,
    newest,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    /** Gives the entry's id, by which a change that was refused is forgotten again. */
    pushAction(action: UndoAction<Kind>): string {
      const entry = { ...action, id: crypto.randomUUID(), timestamp: Date.now() }
      set({ undo: [...stacks.undo, entry].slice(-most), redo: [] })
      return entry.id
    },
    /** What belongs to a step that was pushed already. */
    changeAction(id: string, change: Partial<UndoAction<Kind>>) {
      const undo = stacks.undo.map((each) => (each.id === id ? { ...each, ...change } : each))
      set({ undo })
    },
    forgetAction(id: string) {
      set({ undo: without(stacks.undo, id), redo: without(stacks.redo, id) })
    },
    undo: (id?: string) => run('undo', id),
    redo: () => run('redo'),
    clearHistory: () => set({ undo: [], redo: [] }),
  }
}
