/*
 * Draws one ready test as a card with its category, size and difficulty, and leaves to the parent
 * what opening it does. The title's button is stretched over the card, so the whole surface reacts
 * while there is one real button for the keyboard and screen readers. The “Preview” at the bottom
 * is mere decoration.
 */
import {
  Brain,
  ChartPie,
  Code2,
  Crown,
  Handshake,
  type LucideIcon,
  Palette,
  ShieldCheck,
  Users,
} from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { DifficultyChip, Tags } from '../parts/chips.tsx'
import { type MarketCategory, marketCategories, type ReadyTest } from './readyTests.ts'

/**
 * Typed over all categories, so a new one does not compile until it has an icon and a color here.
 */
const looks: Record<MarketCategory, [icon: LucideIcon, color: string]> = {
  engineering: [Code2, '#3b82f6'],
  cognitive: [Brain, '#a855f7'],
  behavioral: [Users, '#ec4899'],
  leadership: [Crown, '#10b981'],
  compliance: [ShieldCheck, '#f97316'],
  sales: [Handshake, '#06b6d4'],
  creative: [Palette, '#f43f5e'],
  data: [ChartPie, '#6366f1'],
}

/**
 * The highlighted form has a fixed width, does not shrink and snaps at its start, which suits a
 * row that scrolls sideways. It also leaves out the tags.
 */
interface MarketCardProps {
  test: ReadyTest
  /** One of those that stand above the others. */
  isHighlighted?: boolean
  onOpen: () => void
}

/** A test in the catalogue. A press shows its questions. */
export function MarketCard({ test, isHighlighted, onOpen }: MarketCardProps) {
  const { title, description, market, difficulty, duration_minutes, questions, tags } = test
  // The icon's name needs its capital letter, since JSX takes a lowercase one for an HTML element.
  // The color is used twice: in full for the icon and at 14% for the square behind it.
  const [Mark, color] = looks[market]
  return (
    <Card
      interactive
      className={cn(
        'relative flex flex-col gap-2',
        isHighlighted && 'w-72 shrink-0 snap-start border-primary/40',
      )}
    >
      <span className="flex items-center gap-2">
        <span
          className="grid size-8 shrink-0 place-items-center rounded-md"
          style={{ color, background: `color-mix(in oklab, ${color} 14%, transparent)` }}
        >
          <Mark aria-hidden className="size-4" />
        </span>
        <span className="truncate text-muted-foreground text-xs">{marketCategories[market]}</span>
        <Badge tone="success" className="ml-auto">
          Free
        </Badge>
      </span>
      <h2 className="font-medium">
        <button type="button" onClick={onOpen} className="text-start after:absolute after:inset-0">
          {title}
        </button>
      </h2>
      <p className="line-clamp-2 text-muted-foreground">{description}</p>
      {!isHighlighted && <Tags tags={tags} most={4} />}
      <p className="mt-auto flex items-center gap-2 text-muted-foreground text-xs">
        {questions.length}q · {duration_minutes}m
        <DifficultyChip value={difficulty} />
        <span aria-hidden className="ml-auto text-primary">
          Preview →
        </span>
      </p>
    </Card>
  )
}
