import { useCallback, useEffect, useRef, useState } from 'react'
import { makeRoom } from './arrange.ts'
import { type DashboardWidget, readWidgets } from './widgets.ts'

type Widgets = readonly DashboardWidget[]

/**
 * A dashboard's widgets while they are arranged. Each change shows at once; they are stored one after the
 * other, so that an older arrangement never overtakes a newer one. `save` gets the widgets and what they were
 * made from, and answers with the layout as it stands then, with what others did meanwhile.
 */
export function useLayoutSaving(
  layout: unknown,
  save: (widgets: Widgets, before: Widgets) => Promise<unknown>,
) {
  const [widgets, setWidgets] = useState<Widgets>(() => makeRoom(readWidgets(layout)))
  /** `before` is what stands in the database, where widgets may still lie over each other. */
  const latest = useRef({ widgets, stored: widgets, before: widgets, save })
  latest.current.save = save
  const isSaving = useRef(false)

  const takeOver = useCallback((next: unknown) => {
    const read = readWidgets(next)
    latest.current.before = read
    latest.current.widgets = makeRoom(read)
    latest.current.stored = latest.current.widgets
    setWidgets(latest.current.widgets)
  }, [])
  // What others change is taken over, unless something of one's own still has to be stored.
  useEffect(() => {
    const { widgets: shown, stored } = latest.current
    if (!isSaving.current && shown === stored) takeOver(layout)
  }, [layout, takeOver])

  const change = useCallback(
    async (next: (held: Widgets) => DashboardWidget[]) => {
      const held = latest.current
      held.widgets = next(held.widgets)
      setWidgets(held.widgets)
      if (isSaving.current) return
      isSaving.current = true
      while (held.widgets !== held.stored) {
        const sent = held.widgets
        const answer = await held.save(sent, held.before)
        // What wasn't stored goes along with the next change.
        if (!answer) {
          if (held.widgets === sent) break
          continue
        }
        held.stored = sent
        held.before = sent
        if (held.widgets === sent) takeOver(answer)
      }
      isSaving.current = false
    },
    [takeOver],
  )
  return [widgets, change] as const
}
