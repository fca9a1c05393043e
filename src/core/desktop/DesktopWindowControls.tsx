import { Copy, type LucideIcon, Minus, Square, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { mayClose } from './closeGuards.ts'
import { desktopBridge, windowButtons } from './desktopBridge.ts'

interface DesktopWindowControlsProps {
  className?: string
  buttonClassName?: string
  closeButtonClassName?: string
  /** Answers whether the window may close. Without it, whoever has something to lose is asked. */
  beforeClose?: () => Promise<boolean>
}

/** The buttons of a window without a frame. Everywhere else it shows nothing. */
export function DesktopWindowControls({
  className,
  buttonClassName,
  closeButtonClassName,
  beforeClose = mayClose,
}: DesktopWindowControlsProps) {
  const isMaximized = useIsMaximized()
  const [isClosing, setIsClosing] = useState(false)
  // A second press can come before the disabled button is drawn.
  const closing = useRef(false)
  const bridge = desktopBridge()
  if (!bridge || windowButtons() !== 'page') return null

  const change = (action: 'minimize' | 'maximize') => () =>
    bridge[action]().catch((error) => console.warn(`Could not ${action} desktop window`, error))

  async function close(): Promise<void> {
    if (!bridge || closing.current) return
    closing.current = true
    setIsClosing(true)
    try {
      if (await beforeClose()) await (bridge.forceClose ?? bridge.close)()
    } catch (error) {
      console.warn('Could not close desktop window', error)
    } finally {
      closing.current = false
      setIsClosing(false)
    }
  }

  const button = (label: string, Icon: LucideIcon, onClick: () => unknown, own?: string) => (
    <button
      type="button"
      title={label}
      aria-label={label}
      disabled={label === 'Close' && isClosing}
      onClick={onClick}
      className={cn(
        'grid w-11 place-items-center text-muted-foreground transition-colors hover:bg-accent hover:text-foreground focus-visible:-outline-offset-2 disabled:opacity-50',
        buttonClassName,
        own,
      )}
    >
      <Icon aria-hidden className="size-3.5" />
    </button>
  )
  return (
    <fieldset
      aria-label="Window controls"
      className={cn('flex h-11 shrink-0 select-none [-webkit-app-region:no-drag]', className)}
    >
      {button('Minimize', Minus, change('minimize'))}
      {isMaximized
        ? button('Restore', Copy, change('maximize'))
        : button('Maximize', Square, change('maximize'))}
      {button(
        'Close',
        X,
        close,
        cn('hover:bg-destructive-fill hover:text-white', closeButtonClassName),
      )}
    </fieldset>
  )
}

/** Follows the window itself, not the clicks: the user can maximize it in other ways too. */
function useIsMaximized(): boolean {
  const [isMaximized, setIsMaximized] = useState(false)
  useEffect(() => {
    const bridge = desktopBridge()
    if (!bridge) return
    let isShown = true
    bridge.isMaximized().then(
      (answer) => isShown && setIsMaximized(answer),
      (error) => console.warn('Could not read desktop window state', error),
    )
    const unsubscribe = bridge.onMaximizedChange?.(setIsMaximized)
    return () => {
      isShown = false
      unsubscribe?.()
    }
  }, [])
  return isMaximized
}
