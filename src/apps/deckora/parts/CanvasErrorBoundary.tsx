/*
 * Catches errors thrown while its children render and draws a replacement in their place. An error
 * sets hasError, render then picks the caller's fallback or one of three built-in looks, and the
 * button in the two larger looks clears hasError so that the children are tried again.
 */
import { RotateCw, TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'

interface BoundaryProps {
  children: ReactNode
  /**
   * Wins over variant when truthy, and gets no retry button added.
   */
  fallback?: ReactNode
  /** What would otherwise be lost with it: one element, a panel, or the whole canvas. */
  variant?: 'element' | 'panel' | 'canvas'
  onReset?: () => void
}

/** Keeps what can't be drawn from taking the editor along. */
export class CanvasErrorBoundary extends Component<BoundaryProps, { hasError: boolean }> {
  override state = { hasError: false }

  static getDerivedStateFromError() {
    return { hasError: true }
  }

  /**
   * An arrow field, so this stays bound when the button calls it. Children that throw again set
   * hasError once more.
   */
  reset = () => {
    this.setState({ hasError: false })
    this.props.onReset?.()
  }

  override render() {
    const { children, fallback, variant = 'element' } = this.props
    if (!this.state.hasError) return children
    if (fallback) return fallback
    if (variant === 'element') {
      return (
        <span className="grid size-full place-items-center border border-destructive/40 bg-destructive-tint text-destructive">
          <TriangleAlert aria-hidden className="size-6" />
        </span>
      )
    }
    const isPanel = variant === 'panel'
    return (
      <div
        role="alert"
        className="flex size-full flex-col items-center justify-center gap-3 p-6 text-center text-muted-foreground"
      >
        <TriangleAlert aria-hidden className={isPanel ? 'size-6' : 'size-10'} />
        <p>{isPanel ? 'Panel error' : 'Something went wrong rendering the canvas'}</p>
        <Button variant={isPanel ? 'ghost' : 'outline'} size="sm" onClick={this.reset}>
          <RotateCw aria-hidden /> {isPanel ? 'Retry' : 'Reload Canvas'}
        </Button>
      </div>
    )
  }
}
