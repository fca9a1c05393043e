/*
 * Shows how a pair of colours reads to people with different colour vision. Two palettes hold the
 * ground and the text colour in state, and every render passes both to checkVision, which gives
 * back a colour pair and a contrast ratio for each kind of vision. Those become cards that show
 * the brand's mark and name from useBrandLook in the simulated colours. The picked card's id lives
 * in the parent, so at most one card is enlarged at a time.
 */
import { CircleCheck, CircleX, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { BrandMark } from './BrandMark.tsx'
import { useBrandLook } from './brandLook.ts'
import { checkVision, type VisionCheck } from './colorVision.ts'

/**
 * Both palettes offer these same presets, and the two starting colours below are among them.
 */
const colors = [
  '#ffffff',
  '#171717',
  '#2f55b7',
  '#0e7490',
  '#15803d',
  '#ea580c',
  '#dc2626',
  '#7c3aed',
]

/** Whether a pair of the brand's colours can be read by everyone. */
export default function VisionView() {
  const { settings, markup } = useBrandLook()
  const [background, setBackground] = useState('#2f55b7')
  const [foreground, setForeground] = useState('#ffffff')
  // Holds an id rather than a check, because the checks are made anew on every render. A picked
  // card therefore stays picked while the colours change.
  const [selectedId, setSelectedId] = useState<string>()
  return (
    <div className="flex flex-col gap-5">
      <Card className="flex flex-wrap gap-x-10 gap-y-4">
        <Field label="Ground">
          <ColorPalette
            label="Ground"
            presets={colors}
            value={background}
            onChange={setBackground}
          />
        </Field>
        <Field label="Text and mark">
          <ColorPalette
            label="Text and mark"
            presets={colors}
            value={foreground}
            onChange={setForeground}
          />
        </Field>
      </Card>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-3">
        {checkVision(background, foreground).map((check) => (
          <VisionCheckCard
            key={check.id}
            check={check}
            name={settings.brandName}
            markup={markup}
            selectedId={selectedId}
            onSelect={setSelectedId}
          />
        ))}
      </div>
      <p className="text-muted-foreground text-xs">
        Text needs 4.5:1 to be read by most people, large text 3:1.
      </p>
    </div>
  )
}

/**
 * Grades the unrounded ratio, from the strictest limit down, so the order of the tests matters:
 * 5.2 is good, 3.7 passes for large text, 2.9 is too faint.
 */
const rate = (ratio: number) => {
  if (ratio >= 4.5) return { icon: CircleCheck, tone: 'text-success', says: 'good' }
  if (ratio >= 3) return { icon: TriangleAlert, tone: 'text-warning', says: 'for large text' }
  return { icon: CircleX, tone: 'text-destructive', says: 'too faint' }
}

/**
 * The card keeps no state of its own: it compares its id with the selected one and reports clicks
 * to the parent.
 */
interface VisionCheckCardProps {
  check: VisionCheck
  name: string
  markup: string | undefined
  selectedId: string | undefined
  /**
   * Gets undefined when the selected card is pressed again, which leaves no card selected.
   */
  onSelect: (id: string | undefined) => void
}

export function VisionCheckCard({
  check: { id, bg, fg, label, description, prevalence, ratio },
  name,
  markup,
  selectedId,
  onSelect,
}: VisionCheckCardProps) {
  const isSelected = id === selectedId
  // Renamed to a capital letter because JSX takes a lowercase tag for an HTML element. The words
  // in says become the icon's label, so the grade does not rest on colour alone.
  const { icon: Icon, tone, says } = rate(ratio)
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      onClick={() => onSelect(isSelected ? undefined : id)}
      className={cn(
        'overflow-hidden rounded-lg border bg-card text-left transition-transform hover:scale-101',
        isSelected && 'border-warning ring-2 ring-warning',
      )}
    >
      <span
        style={{ background: bg, color: fg }}
        className={cn(
          'flex items-center gap-2 px-4 font-bold',
          isSelected ? 'h-32 text-xl' : 'h-20',
        )}
      >
        <BrandMark markup={markup} color={fg} size={20} />
        {name}
      </span>
      <span className="flex items-center justify-between gap-2 p-3">
        <span className="min-w-0">
          <span className="block font-medium">{label}</span>
          <span className="block text-muted-foreground text-xs">
            {description} · {prevalence}
          </span>
        </span>
        <span className={cn('flex items-center gap-1 font-medium tabular-nums', tone)}>
          <Icon aria-label={says} className="size-4" />
          {ratio.toFixed(1)}:1
        </span>
      </span>
    </button>
  )
}
