import { Sparkles } from 'lucide-react'
import type { MouseEvent } from 'react'
import { Button, type ButtonProps } from '../ui/Button.tsx'
import { Spinner } from '../ui/Spinner.tsx'
import type { StoppableCall } from './useAiCall.ts'
import { useAiReady } from './useAiReady.ts'

interface AiButtonProps extends Omit<ButtonProps, 'busy' | 'onClick'> {
  call: Pick<StoppableCall, 'isRunning' | 'stop'>
  /** Asks the question, by the call's `run`. */
  onClick: () => void
}

/** Asks a model, and stops it while it works. Where none is set up, there is nothing to press. */
export function AiButton({ call, onClick, children, disabled, ...props }: AiButtonProps) {
  const isReady = useAiReady()
  if (!isReady) return null
  const press = ({ detail }: MouseEvent) => {
    if (!call.isRunning) onClick()
    // The second press of a double click began nothing that it could mean.
    else if (detail < 2) call.stop()
  }
  return (
    <Button {...props} disabled={disabled && !call.isRunning} onClick={press}>
      {call.isRunning ? (
        <>
          <Spinner /> Stop
        </>
      ) : (
        <>
          <Sparkles aria-hidden /> {children}
        </>
      )}
    </Button>
  )
}
