/*
 * Draws one theme as a card: a small preview painted from the theme's own colours, its name and
 * description, and the controls for offering it. The card keeps no state; it shows what its props
 * say and hands each click back through `onEnable` and `onDefault`.
 */
import type { ThemePreset } from '#core/theme/themePresets.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Switch } from '#core/ui/Switch.tsx'

interface ThemeCardProps {
  theme: ThemePreset
  /**
   * Outweighs `isEnabled`: the switch then stands on and locked, and the card is never dimmed,
   * even when `isEnabled` is false.
   */
  isDefault: boolean
  isEnabled: boolean
  /**
   * Within reach only while the theme is enabled and not yet the default, so a theme must be
   * offered before it can become the default.
   */
  onDefault: () => void
  /**
   * Gets the wanted state, not a toggle.
   */
  onEnable: (isEnabled: boolean) => void
}

/** A theme at a glance, and whether people may choose it. The default one always stays. */
export function ThemeCard({ theme, isDefault, isEnabled, onDefault, onEnable }: ThemeCardProps) {
  const { name, description, preview } = theme
  return (
    <Card
      className={cn(
        'flex flex-col gap-2 p-0',
        isDefault && 'border-primary ring-1 ring-primary',
        !isEnabled && !isDefault && 'opacity-50',
      )}
    >
      <div
        aria-hidden
        className="flex h-16 overflow-hidden rounded-t-lg border-b"
        style={{ background: preview.background }}
      >
        <div className="w-1/3" style={{ background: preview.sidebar }} />
        <div className="flex flex-1 flex-col justify-center gap-2 px-3">
          <div className="h-2 w-3/4 rounded-full" style={{ background: preview.primary }} />
          <div className="h-2 w-1/2 rounded-full" style={{ background: preview.primary }} />
        </div>
      </div>
      <div className="min-w-0 px-3">
        <h4 className="flex items-center gap-2 font-medium">
          <span className="truncate">{name}</span>
          {isDefault && <Badge tone="primary">Default</Badge>}
        </h4>
        <p className="truncate text-muted-foreground text-xs">{description}</p>
      </div>
      <div className="mt-auto flex h-11 items-center justify-between px-3 pb-3">
        <Switch
          aria-label={`Offer ${name}`}
          checked={isEnabled || isDefault}
          disabled={isDefault}
          onCheckedChange={onEnable}
        />
        {isEnabled && !isDefault && (
          <Button variant="ghost" size="sm" onClick={onDefault}>
            Set Default
          </Button>
        )}
      </div>
    </Card>
  )
}
