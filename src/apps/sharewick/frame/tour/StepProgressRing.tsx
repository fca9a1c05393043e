import { motion } from 'motion/react'
import { cn } from '#core/ui/cn.ts'

interface StepProgressRingProps {
  completed: number
  total: number
  size?: number
  strokeWidth?: number
  className?: string
}

export function StepProgressRing({
  completed,
  total,
  size = 28,
  strokeWidth = 3,
  className,
}: StepProgressRingProps) {
  const radius = (size - strokeWidth) / 2
  const length = 2 * Math.PI * radius
  const fraction = total > 0 ? completed / total : 0
  const circle = { cx: size / 2, cy: size / 2, r: radius, fill: 'none', strokeWidth }
  return (
    <span
      title={`${completed}/${total} steps complete`}
      className={cn('relative inline-grid shrink-0 place-items-center', className)}
      style={{ width: size, height: size }}
    >
      <svg width={size} height={size} aria-hidden className="absolute -rotate-90">
        <circle {...circle} className="stroke-accent" />
        <motion.circle
          {...circle}
          strokeLinecap="round"
          strokeDasharray={length}
          initial={{ strokeDashoffset: length }}
          animate={{ strokeDashoffset: length * (1 - fraction) }}
          transition={{ duration: 0.8, ease: [0.16, 1, 0.3, 1] }}
          className={cn('stroke-primary', completed < total && 'opacity-70')}
        />
      </svg>
      <span className="font-semibold text-2xs tabular-nums">{completed}</span>
    </span>
  )
}
