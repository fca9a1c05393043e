/*
 * Draws one language as a card: its names, how far its translation has come, and the actions that
 * the caller allows. Nothing is stored here; what can be done follows from which callbacks are
 * passed, so a card without them just shows its language. Removal passes through a confirmation
 * first, while the switch and the default call back at once.
 */
import { Ellipsis, Pencil, Star, Trash2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { languageOf } from '#lib/forms/languages.ts'
import { shortAge } from '#lib/relativeTime.ts'
import { LanguageMark } from '../player/LanguagePicker.tsx'
import type { completion } from './completion.ts'

interface LanguageCardProps {
  code: string
  /**
   * Marks the border like `isChosen` does, and adds a badge.
   */
  isDefault?: boolean
  /** The language that a form is written in has nothing to translate. */
  progress?: ReturnType<typeof completion>
  /**
   * Shows beside the percentage, so it has no effect without `progress`.
   */
  updatedAt?: string
  isChosen?: boolean
  /** Whether visitors are offered it, where that can be changed. */
  offered?: { isOn: boolean; onChange: (isOn: boolean) => unknown }
  /**
   * Makes the whole card clickable and also serves the menu's edit item.
   */
  onSelect?: () => void
  onSetDefault?: () => void
  /**
   * Called after the user has confirmed, so the caller needn't ask again.
   */
  onRemove?: () => unknown
}

/**
 * 100 is success, 80 to 99 warning, less is destructive. As completion rounds down, 199 of 200
 * gives 99 and stays a warning.
 */
const toneOf = (percent: number) =>
  percent === 100 ? 'success' : percent >= 80 ? 'warning' : 'destructive'

/** One language, with how much is translated into it. */
export function LanguageCard(props: LanguageCardProps) {
  const { code, isDefault, progress, updatedAt, isChosen, offered, onSelect } = props
  const { onSetDefault, onRemove } = props
  const { name, nativeName, isRTL } = languageOf(code)
  // The tone is used for both the text and the bar, which show only with `progress`; the 100
  // merely gives toneOf a number where there is none.
  const tone = toneOf(progress?.percent ?? 100)
  // The question names the language, as several cards can stand side by side. Declining leaves
  // everything as it was.
  const remove = async () => {
    const isSure = await confirm({
      title: `Remove ${name}?`,
      description: 'All that was translated into it goes as well.',
      confirmLabel: 'Remove',
      destructive: true,
    })
    if (isSure) await onRemove?.()
  }
  // The name's button stretches over the card through its `after:inset-0` layer, which is placed
  // against the card's `relative`. The switch and the menu sit in a `relative z-10` box above that
  // layer; without it a click on them would land on the select button. The text classes are
  // spelled out for each tone because Tailwind finds class names by reading the source, so one put
  // together from `tone` could go without its style. The bar takes a fraction, hence 85 percent is
  // passed as 0.85.
  return (
    <Card
      interactive={Boolean(onSelect)}
      className={cn('relative flex h-full flex-col', (isDefault || isChosen) && 'border-primary')}
    >
      <div className="flex items-start gap-2">
        <LanguageMark code={code} />
        <div className="min-w-0 flex-1">
          <p className="flex flex-wrap items-center gap-1.5">
            {onSelect ? (
              <button
                type="button"
                onClick={onSelect}
                aria-current={isChosen || undefined}
                className="font-medium after:absolute after:inset-0"
              >
                {name}
              </button>
            ) : (
              <span className="font-medium">{name}</span>
            )}
            {nativeName !== name && <span className="text-muted-foreground">({nativeName})</span>}
            {isDefault && <Badge tone="primary">Default</Badge>}
            {isRTL && <Badge>RTL</Badge>}
          </p>
          <p className="text-muted-foreground text-xs">
            {code.toUpperCase()}
            {progress && ` · ${progress.done}/${progress.total} strings`}
          </p>
        </div>
        {(offered || onSetDefault || onRemove) && (
          <div className="relative z-10 flex items-center gap-1">
            {offered && (
              <Switch
                aria-label={`Offer ${name}`}
                checked={offered.isOn}
                onCheckedChange={(isOn) => void offered.onChange(isOn)}
              />
            )}
            <DropdownMenu
              align="end"
              trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More for ${name}`} />}
            >
              {onSetDefault && (
                <MenuItem icon={Star} onClick={onSetDefault}>
                  Set as Default
                </MenuItem>
              )}
              <MenuItem icon={Pencil} onClick={onSelect}>
                Edit Translations
              </MenuItem>
              {onRemove && (
                <>
                  <MenuSeparator />
                  <MenuItem icon={Trash2} destructive onClick={() => void remove()}>
                    Remove
                  </MenuItem>
                </>
              )}
            </DropdownMenu>
          </div>
        )}
      </div>
      {progress && (
        <div className="mt-auto pt-3">
          <p className="flex justify-between text-xs">
            <span
              className={
                {
                  success: 'text-success',
                  warning: 'text-warning',
                  destructive: 'text-destructive',
                }[tone]
              }
            >
              {progress.percent}% translated
            </span>
            {updatedAt && (
              <span className="text-muted-foreground">
                Updated {shortAge(updatedAt, new Date())}
              </span>
            )}
          </p>
          <Bar fraction={progress.percent / 100} color={`var(--${tone})`} className="mt-1.5" />
        </div>
      )}
    </Card>
  )
}
