/*
 * Shows a reset button to those who may change contract settings and nothing to others. A click
 * asks for confirmation first and resets after a yes.
 */
import { RotateCcw } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { useContractSettings } from './useContractSettings.ts'

/** Puts back all contract settings, on every page of them. */
export function ResetButton() {
  const { canChange, resetAll } = useContractSettings()
  if (!canChange) return null
  const reset = async () => {
    const agreed = await confirm({
      title: 'Reset all contract settings?',
      description:
        'What you chose on all four pages goes, also what has to be there before a contract is signed.',
      confirmLabel: 'Reset',
      destructive: true,
    })
    // Declining leaves everything as it is, since resetAll is reached only through the awaited
    // answer.
    if (agreed) await resetAll()
  }
  return (
    <Button variant="outline" size="sm" className="mt-6" onClick={reset}>
      <RotateCcw aria-hidden /> Reset
    </Button>
  )
}
