import { Ellipsis, Pencil, Trash2 } from 'lucide-react'
import type { Row } from '#core/data/client.ts'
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
import { removeFormLanguage, switchFormLanguage } from '../records/translations.ts'
import type { completion } from './completion.ts'

interface LanguageCardProps {
  code: string
  /** The form's own language has none. */
  row?: Row<'inquira_form_languages'>
  isDefault?: boolean
  progress: ReturnType<typeof completion>
  updatedAt?: string
  isChosen?: boolean
  canEdit?: boolean
  onSelect?: () => void
}

const toneOf = (percent: number) =>
  percent === 100 ? 'success' : percent >= 80 ? 'warning' : 'destructive'

/** One language of a form, with how much of it is translated. */
export function LanguageCard(props: LanguageCardProps) {
  const { code, row, isDefault, progress, updatedAt, isChosen, canEdit, onSelect } = props
  const { name, nativeName, isRTL } = languageOf(code)
  const { done, total, percent } = progress
  const tone = toneOf(percent)
  const remove = async () => {
    if (!row) return
    const isSure = await confirm({
      title: `Remove ${name}?`,
      description: 'All that was translated into it goes as well.',
      confirmLabel: 'Remove',
      destructive: true,
    })
    if (isSure) await removeFormLanguage(row.id)
  }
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
            {!isDefault && ` · ${done}/${total} strings`}
          </p>
        </div>
        {row && canEdit && (
          <div className="relative z-10 flex items-center gap-1">
            <Switch
              aria-label={`Offer the form in ${name}`}
              checked={row.is_active}
              onCheckedChange={(isOn) => void switchFormLanguage(row.id, isOn)}
            />
            <DropdownMenu
              align="end"
              trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More for ${name}`} />}
            >
              <MenuItem icon={Pencil} onClick={onSelect}>
                Edit Translations
              </MenuItem>
              <MenuSeparator />
              <MenuItem icon={Trash2} destructive onClick={() => void remove()}>
                Remove
              </MenuItem>
            </DropdownMenu>
          </div>
        )}
      </div>
      {!isDefault && (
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
              {percent}% translated
            </span>
            {updatedAt && (
              <span className="text-muted-foreground">
                Updated {shortAge(updatedAt, new Date())}
              </span>
            )}
          </p>
          <Bar fraction={percent / 100} color={`var(--${tone})`} className="mt-1.5" />
        </div>
      )}
    </Card>
  )
}
