import { BookOpen, Feather, GraduationCap, type LucideIcon } from 'lucide-react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { Readability, ReadabilityLevel } from '#lib/writing/analysis.ts'

const looks: Record<ReadabilityLevel, { label: string; tone: Tone; icon: LucideIcon }> = {
  easy: { label: 'Very easy', tone: 'success', icon: Feather },
  plain: { label: 'Easy', tone: 'success', icon: Feather },
  moderate: { label: 'Moderate', tone: 'primary', icon: BookOpen },
  hard: { label: 'Hard', tone: 'warning', icon: GraduationCap },
  'very-hard': { label: 'Very hard', tone: 'destructive', icon: GraduationCap },
}

export function ReadabilityBadge({ readability }: { readability: Readability | undefined }) {
  if (!readability) return null
  const { label, tone, icon: Icon } = looks[readability.level]
  return (
    <Tooltip content={readability.description} side="bottom">
      <span>
        <Badge tone={tone}>
          <Icon aria-hidden className="size-3" />
          {label}
          <span className="font-normal">Grade {readability.gradeLevel}</span>
        </Badge>
      </span>
    </Tooltip>
  )
}
