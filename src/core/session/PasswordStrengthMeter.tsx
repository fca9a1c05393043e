import { cn } from '#core/ui/cn.ts'
import { passwordScore } from './passwordScore.ts'

const tones = ['', 'bg-destructive', 'bg-destructive', 'bg-warning', 'bg-success', 'bg-success']

export function PasswordStrengthMeter({ password }: { password: string }) {
  if (!password) return null
  const score = passwordScore(password)
  return (
    <div aria-hidden className="flex gap-1">
      {[1, 2, 3, 4, 5].map((segment) => (
        <span
          key={segment}
          data-active={segment <= score || undefined}
          className={cn(
            'h-1 flex-1 rounded-full bg-border transition-colors',
            segment <= score && tones[score],
          )}
        />
      ))}
    </div>
  )
}
