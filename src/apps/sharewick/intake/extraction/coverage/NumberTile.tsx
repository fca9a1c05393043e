import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'

const tones = {
  default: 'text-foreground',
  emerald: 'text-success',
  amber: 'text-warning',
  sky: 'text-primary',
  red: 'text-destructive',
  muted: 'text-muted-foreground',
}

interface NumberTileProps {
  label: string
  value: number
  tone?: keyof typeof tones
}

export const NumberTile = ({ label, value, tone = 'default' }: NumberTileProps) => (
  <div className="rounded-md border px-3 py-2">
    <p className={cn('font-semibold text-lg tabular-nums', tones[tone])}>{writeFigure(value)}</p>
    <p className="text-muted-foreground text-xs">{label}</p>
  </div>
)
