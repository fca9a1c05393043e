/*
 * Keeps the choice between a computer's and a phone's width, and gives the caller both the switch
 * and the class for the frame around the form.
 */
import { Monitor, Smartphone } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'

type Mode = 'desktop' | 'phone'

const modes: { value: Mode; name: string; label: ReactNode }[] = [
  { value: 'desktop', name: 'On a computer', label: <Monitor aria-hidden /> },
  { value: 'phone', name: 'On a phone', label: <Smartphone aria-hidden /> },
]

/** Shows a form as wide as people will see it: most answer on their phones. */
export function usePreviewMode() {
  const [mode, setMode] = useState<Mode>('desktop')
  // On a computer there is no class, so the frame keeps the caller's width. With Tailwind's
  // default spacing, `w-97.5` is 390 pixels at a 16-pixel root.
  return {
    choice: (
      <SegmentedControl
        label="How it is shown"
        options={modes}
        value={mode}
        onValueChange={setMode}
      />
    ),
    frameClass:
      mode === 'phone'
        ? 'mx-auto my-5 w-97.5 max-w-full overflow-hidden rounded-xl border shadow-popover'
        : undefined,
  }
}
