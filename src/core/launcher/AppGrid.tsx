import {
  type FocusEvent,
  type MouseEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useState,
} from 'react'
import { useWidth } from '#core/ui/useWidth.ts'
import { AppCard } from './AppCard.tsx'
import { useAppLauncher } from './AppLauncherProvider.tsx'
import { AppMenu } from './AppMenu.tsx'
import type { LauncherApp } from './launcherApps.ts'
import { cardWidth, stagger, useMoves } from './launcherLook.ts'
import { useLauncherGridNavigation } from './useLauncherGridNavigation.ts'

const gap = 10

export interface GridHandle {
  /** Takes the keyboard over from the search field. */
  enter: () => void
}

/** True while the first cards come in; what a search brings back later is simply there. */
function useEntrance(apps: LauncherApp[], step: number): boolean {
  const [coming, setComing] = useState<LauncherApp[] | undefined>(apps)
  const duration = apps.length * step + 300
  useEffect(() => {
    const timer = setTimeout(() => setComing(undefined), duration)
    return () => clearTimeout(timer)
  }, [duration])
  return coming === apps
}

interface AppGridProps {
  ref: Ref<GridHandle>
  onExitTop: () => void
  onEscape?: () => void
  onNewFolder: (app: LauncherApp) => void
}

export function AppGrid({ ref, onExitTop, onEscape, onNewFolder }: AppGridProps) {
  const { visibleApps: apps, view, config, launch } = useAppLauncher()
  const [element, setElement] = useState<HTMLElement | null>(null)
  const [menuFor, setMenuFor] = useState<string>()
  const width = useWidth(element)
  const columns = Math.max(1, Math.floor((width + gap) / (cardWidth[config.cardStyle.size] + gap)))
  const moves = useMoves(config)
  const entering = useEntrance(apps, stagger[config.animationConfig.staggerSpeed])
  const pick = (index: number) => {
    const app = apps[index]
    if (app) launch(app.id)
  }
  const {
    gridProps,
    rowProps,
    getCellProps,
    activateKeyboardIndex,
    focusedIndex,
    isKeyboardActive,
  } = useLauncherGridNavigation({
    itemCount: apps.length,
    columns,
    enabled: true,
    onSelect: pick,
    onExitTop,
    onEscape,
  })
  const enter = () => {
    element?.focus({ preventScroll: true })
    activateKeyboardIndex(0)
  }
  useImperativeHandle(ref, () => ({ enter }))

  const rows = Array.from({ length: Math.ceil(apps.length / columns) }, (_, row) =>
    apps.slice(row * columns, (row + 1) * columns),
  )
  const containerProps = {
    ...gridProps,
    'aria-label': 'Apps',
    onFocus: ({ target, currentTarget }: FocusEvent) => {
      if (target === currentTarget && focusedIndex < 0) activateKeyboardIndex(0)
    },
    // The menu key and a right click mean the same card.
    onContextMenu: (event: MouseEvent) => {
      const app = apps[focusedIndex]
      if (!app) return
      event.preventDefault()
      setMenuFor(app.id)
    },
  }
  return (
    <div
      {...containerProps}
      ref={setElement}
      style={{ gap, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
      className="grid outline-none"
    >
      {rows.map((row, y) => (
        <div {...rowProps} key={row[0]?.id} className="contents">
          {row.map((app, x) => {
            const index = y * columns + x
            return (
              <AppCard
                key={app.id}
                app={app}
                position={index}
                moves={moves}
                enters={moves && entering}
                isFirstHit={index === 0 && !isKeyboardActive && view.search.trim() !== ''}
                cellProps={getCellProps(index)}
                onPick={() => pick(index)}
              >
                {(index === focusedIndex || menuFor === app.id) && (
                  <AppMenu
                    app={app}
                    open={menuFor === app.id}
                    onOpenChange={(open) => setMenuFor(open ? app.id : undefined)}
                    onNewFolder={onNewFolder}
                  />
                )}
              </AppCard>
            )
          })}
        </div>
      ))}
    </div>
  )
}
