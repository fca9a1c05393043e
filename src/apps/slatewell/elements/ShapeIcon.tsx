/*
 * Puts a shape's icon above its text, or passes the text through untouched where content names no
 * known icon.
 */
import {
  AppWindow,
  BrickWall,
  Cloud,
  Container,
  Database,
  Laptop,
  Network,
  PersonStanding,
  Router,
  Server,
  Smartphone,
} from 'lucide-react'
import type { ReactNode } from 'react'
import type { BoardElement } from '../records/elements.ts'
import type { Look } from './look.ts'

/**
 * The keys are the values stored in content.icon, so renaming one takes the sign from the shapes
 * that use it.
 */
const icons: Record<string, typeof Cloud> = {
  cloud: Cloud,
  server: Server,
  database: Database,
  firewall: BrickWall,
  container: Container,
  router: Router,
  lb: Network,
  mobile: Smartphone,
  laptop: Laptop,
  browser: AppWindow,
  actor: PersonStanding,
}

interface ShapeIconProps {
  element: BoardElement
  look: Look
  children: ReactNode
}

/** The sign of a shape from the library, above its text. */
export function ShapeIcon({ element, look, children }: ShapeIconProps) {
  const { icon, text } = element.content
  // A filled disc instead of a sign; the children aren't drawn at all. With 22% left free on each
  // side it spans 56% of the box.
  if (icon === 'end-node') {
    return (
      <span className="absolute inset-[22%] rounded-full" style={{ background: look.stroke }} />
    )
  }
  // Phones and laptops bring their own sign as a text.
  const Icon = /^\p{Extended_Pictographic}/u.test(String(text)) ? undefined : icons[String(icon)]
  if (!Icon) return children
  // A third of the shorter side, but 36 at most: 90 by 60 gives 20, and 300 by 200 gives 36.
  const size = Math.min(36, element.width / 3, element.height / 3)
  return (
    <span className="flex size-full flex-col items-center justify-center gap-1">
      <Icon
        aria-hidden
        size={size}
        strokeWidth={1.5}
        className="shrink-0"
        style={{ color: look.stroke }}
      />
      <span className="min-h-0 w-full">{children}</span>
    </span>
  )
}
