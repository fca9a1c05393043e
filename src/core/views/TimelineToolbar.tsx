import { ChevronLeft, ChevronRight, ZoomIn, ZoomOut } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { Day } from '#lib/day.ts'
import { formatDay } from './spans.ts'
import { type Zoom, zoomLevels } from './timelineScale.ts'

interface TimelineToolbarProps {
  currentDate: Day
  zoom: Zoom
  zooms: readonly Zoom[]
  onZoom: (zoom: Zoom) => void
  onNavigate: (to: 'prev' | 'next' | 'today') => void
}

export function TimelineToolbar({
  currentDate,
  zoom,
  zooms,
  onZoom,
  onNavigate,
}: TimelineToolbarProps) {
  const levels = zoomLevels.filter(({ key }) => zooms.includes(key))
  const at = levels.findIndex(({ key }) => key === zoom)
  const [closer, wider] = [levels[at - 1], levels[at + 1]]
  const month = formatDay(currentDate, { month: 'long', year: 'numeric' })
  return (
    <div className="@container mb-2">
      <div className="flex flex-wrap items-center gap-1">
        <IconButton icon={ChevronLeft} label="Previous" onClick={() => onNavigate('prev')} />
        <IconButton icon={ChevronRight} label="Next" onClick={() => onNavigate('next')} />
        <Button variant="ghost" size="sm" onClick={() => onNavigate('today')}>
          Today
        </Button>
        <div key={month} aria-live="polite" className="ml-1 animate-appear font-semibold text-base">
          {month}
        </div>
        <div className="ml-auto flex items-center gap-1">
          <IconButton
            icon={ZoomIn}
            label="Zoom in"
            disabled={!closer}
            onClick={() => closer && onZoom(closer.key)}
          />
          <IconButton
            icon={ZoomOut}
            label="Zoom out"
            disabled={!wider}
            onClick={() => wider && onZoom(wider.key)}
          />
          <SegmentedControl
            label="Zoom"
            value={zoom}
            onValueChange={onZoom}
            options={levels.map(({ key, label, shortLabel }) => ({
              value: key,
              name: label,
              label: (
                <>
                  <span className="@max-lg:hidden">{label}</span>
                  <span className="@lg:hidden">{shortLabel}</span>
                </>
              ),
            }))}
          />
        </div>
      </div>
    </div>
  )
}
