/*
 * Draws a button for each preset with its label and the time it would give now. The time is
 * reckoned again at the press, so a list left open for ten minutes still hands over a moment
 * counted from the press.
 */
import { Button } from '#core/ui/Button.tsx'
import { writeShortMoment } from '#core/ui/notation.ts'
import type { MomentPreset } from '#lib/support/moments.ts'

interface MomentPresetsProps {
  presets: readonly MomentPreset[]
  onChoose: (moment: Date) => void
}

/** Times that people mean most, each with what it stands for now. */
export const MomentPresets = ({ presets, onChoose }: MomentPresetsProps) =>
  presets.map(({ label, at }) => (
    <Button
      key={label}
      variant="ghost"
      className="justify-between px-2 font-normal"
      onClick={() => onChoose(at(new Date()))}
    >
      {label}
      <span className="text-muted-foreground text-xs">{writeShortMoment(at(new Date()))}</span>
    </Button>
  ))
