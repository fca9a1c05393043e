import { cn } from '#core/ui/cn.ts'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import type { LauncherConfig, TransitionStyle } from './launcherConfig.ts'

/** How the launcher comes and goes when someone switches between apps. */
export const transitionStyles: {
  id: TransitionStyle
  name: string
  description: string
  /** From where it comes and to where it goes. */
  className: string
}[] = [
  {
    id: 'scale',
    name: 'Scale',
    description: 'Steps forward a little',
    className: 'data-ending-style:scale-97 data-starting-style:scale-97',
  },
  { id: 'fade', name: 'Fade', description: 'Appears in place', className: '' },
  {
    id: 'slide',
    name: 'Slide',
    description: 'Glides up into view',
    className: 'data-ending-style:translate-y-6 data-starting-style:translate-y-6',
  },
  {
    id: 'morph',
    name: 'Morph',
    description: 'Opens from a rounded window',
    className:
      '[clip-path:inset(0_round_0)] data-ending-style:[clip-path:inset(10%_round_4rem)] data-starting-style:[clip-path:inset(10%_round_4rem)]',
  },
  {
    id: 'flip',
    name: 'Flip',
    description: 'Tilts toward you',
    className:
      'data-ending-style:[transform:perspective(1200px)_rotateX(-14deg)] data-starting-style:[transform:perspective(1200px)_rotateX(-14deg)]',
  },
  {
    id: 'bounce',
    name: 'Bounce',
    description: 'Lands with a little spring',
    className:
      'data-ending-style:-translate-y-8 data-starting-style:-translate-y-8 data-open:ease-[cubic-bezier(0.34,1.7,0.5,1)]',
  },
  {
    id: 'blur',
    name: 'Blur',
    description: 'Comes into focus',
    className: 'data-ending-style:blur-md data-starting-style:blur-md',
  },
  { id: 'instant', name: 'Instant', description: 'No movement at all', className: '' },
]

/** Whether anything in the launcher moves: the user's own choice comes before the system's. */
export function useMoves({ animationsEnabled, accessibilityConfig }: LauncherConfig): boolean {
  const systemReduces = useMediaQuery('(prefers-reduced-motion: reduce)')
  const { reducedMotion } = accessibilityConfig
  return (
    animationsEnabled &&
    (reducedMotion === 'system' ? !systemReduces : reducedMotion !== 'always-on')
  )
}

const hover = {
  subtle: 'hover:border-input/60 hover:shadow-raised',
  normal: 'hover:-translate-y-0.5 hover:border-input/60 hover:shadow-popover',
  playful: 'hover:-translate-y-1 hover:scale-103 hover:-rotate-1 hover:shadow-popover',
}
const focus = {
  ring: 'data-focused:outline-2 data-focused:outline-ring data-focused:outline-offset-2',
  underline: 'data-focused:shadow-[inset_0_-3px_0_var(--ring)]',
  background: 'data-focused:border-ring data-focused:bg-primary-tint',
}
const glow =
  'hover:shadow-[0_0_36px_color-mix(in_oklab,var(--primary)_38%,transparent)] data-focused:shadow-[0_0_36px_color-mix(in_oklab,var(--primary)_38%,transparent)]'

/** The look of an app's card. */
export function cardClass(config: LauncherConfig, moves: boolean): string {
  const { accessibilityConfig, animationConfig, backgroundConfig, cardStyle } = config
  return cn(
    'group relative flex min-w-0 cursor-default select-none items-center gap-3 rounded-lg border bg-card transition-[translate,scale,rotate,box-shadow,border-color]',
    { compact: 'p-2', normal: 'p-3', large: 'flex-col p-4 text-center' }[cardStyle.size],
    hover[moves ? animationConfig.hoverIntensity : 'subtle'],
    backgroundConfig.accentGlow && glow,
    focus[accessibilityConfig.focusIndicator],
    accessibilityConfig.highContrast && 'border-2 border-foreground/70',
  )
}

export const iconClass = { compact: 'size-7', normal: 'size-9', large: 'size-14' }
/** The least width of a card in pixels. */
export const cardWidth = { compact: 168, normal: 224, large: 156 }
export const labelClass = { small: 'text-[9px]', normal: 'text-xs', large: 'text-base' }
/** Milliseconds from one card's entrance to the next. */
export const stagger = { fast: 8, normal: 20, slow: 45 }
