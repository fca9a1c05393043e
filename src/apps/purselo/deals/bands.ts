/*
 * Picks colours by band: 65 percent already reaches the top one, 30 days still warn.
 */
import { cn } from '#core/ui/cn.ts'

export const probabilityColor = (percent: number) =>
  percent >= 65 ? '#22c55e' : percent >= 35 ? '#f59e0b' : '#6366f1'

export const daysInStageClass = (days: number) =>
  cn(days > 30 ? 'text-destructive' : days > 14 ? 'text-warning' : 'text-muted-foreground')
