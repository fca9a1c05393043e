import { useCallback, useEffect, useRef, useState } from 'react'
import { type DashboardWidget, readWidgets } from './widgets.ts'

/**
 * A dashboard's widgets while they are arranged. Each change shows at once; they are stored one after the
 * other, so that an older arrangement never overtakes a newer one.
 */
export function useLayoutSaving(
  layout: unknown,
  save: (widgets: readonly DashboardWidget[]) => Promise<unknown>,
) {
  const [widgets, setWidgets] = useState(() => readWidgets(layout))
  const latest = useRef({ widgets, save })
  latest.current.save = save
  const waiting = useRef<readonly DashboardWidget[]>(undefined)
  const isSaving = useRef(false)

  // What others change is taken over, unless something of one's own is still on its way.
  useEffect(() => {
    if (isSaving.current) return
    latest.current.widgets = readWidgets(layout)
    setWidgets(latest.current.widgets)
  }, [layout])

  const change = useCallback(
    async (next: (held: readonly DashboardWidget[]) => DashboardWidget[]) => {
      latest.current.widgets = next(latest.current.widgets)
      setWidgets(latest.current.widgets)
      waiting.current = latest.current.widgets
      if (isSaving.current) return
      isSaving.current = true
      while (waiting.current) {
        const stored = waiting.current
        waiting.current = undefined
        await latest.current.save(stored)
      }
      isSaving.current = false
    },
    [],
  )
  return [widgets, change] as const
}
