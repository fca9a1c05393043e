import { House, RotateCw, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { isEquityProduct, ProductSign, productName } from '#core/start/product.tsx'
import { Button } from './Button.tsx'

export interface ProblemAction {
  label: string
  onClick: () => unknown
  icon: ReactNode
}

interface ProblemPageProps {
  title: string
  message: string
  /** The technical reason, for support. */
  detail?: string
  /** None hides the button. */
  primaryAction?: ProblemAction | null
  secondaryAction?: ProblemAction | null
  /** The window's buttons: a frameless window must still be movable and closable. */
  windowControls?: ReactNode
}

export const reloadPage = () => location.reload()
export const goHome = () => location.assign(isEquityProduct() ? '/sharewick' : '/')

export function ProblemPage({
  title,
  message,
  detail,
  primaryAction = { label: `Reload ${productName()}`, onClick: reloadPage, icon: <RotateCw /> },
  secondaryAction = { label: 'Go home', onClick: goHome, icon: <House /> },
  windowControls,
}: ProblemPageProps) {
  return (
    <div className="flex h-full min-h-dvh flex-col">
      {windowControls}
      <main className="flex flex-1 items-center justify-center p-6">
        <div
          role="alert"
          aria-live="assertive"
          className="w-full max-w-md rounded-xl border bg-card p-6"
        >
          <div className="relative w-fit">
            <ProductSign className="size-10" />
            <span className="absolute -right-2 -bottom-2 rounded-full bg-card p-0.5">
              <TriangleAlert aria-hidden className="size-4 text-warning" />
            </span>
          </div>
          <p className="mt-5 text-muted-foreground text-xs">{productName()} Desktop</p>
          <h1 className="mt-1 font-semibold text-xl">{title}</h1>
          <p className="mt-2 text-muted-foreground">{message}</p>
          {detail && (
            <p className="mt-4 max-h-32 select-text overflow-auto break-words rounded-md bg-muted px-3 py-2 font-mono text-xs">
              {detail}
            </p>
          )}
          <div className="mt-6 flex gap-2 empty:hidden">
            {primaryAction && (
              <Button onClick={primaryAction.onClick}>
                {primaryAction.icon}
                {primaryAction.label}
              </Button>
            )}
            {secondaryAction && (
              <Button variant="outline" onClick={secondaryAction.onClick}>
                {secondaryAction.icon}
                {secondaryAction.label}
              </Button>
            )}
          </div>
        </div>
      </main>
    </div>
  )
}
