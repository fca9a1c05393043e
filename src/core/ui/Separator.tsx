import { cn } from './cn.ts'

interface SeparatorProps {
  orientation?: 'horizontal' | 'vertical'
  className?: string
}

export function Separator({ orientation = 'horizontal', className }: SeparatorProps) {
  return orientation === 'horizontal' ? (
    <hr className={cn('w-full border-0 border-t', className)} />
  ) : (
    <span aria-hidden className={cn('h-4 w-px shrink-0 self-center bg-border', className)} />
  )
}
