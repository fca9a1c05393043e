/*
 * Shows one text of the form in its own language and, beside it, a field for the translation. What
 * is typed passes through a draft and reaches the caller through `onChange` with the text's key. A
 * row that is missing or reworded is marked as open. A reworded one also shows the former original
 * and can be accepted as it stands.
 */
import { TriangleAlert } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Textarea } from '#core/ui/Input.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { TranslatableString } from '#lib/forms/collectStrings.ts'
import type { LanguageOption } from '#lib/forms/languages.ts'
import { LanguageMark } from '../player/LanguagePicker.tsx'

interface TranslationRowProps {
  string: TranslatableString
  from: LanguageOption
  to: LanguageOption
  /**
   * The stored translation, empty where there is none.
   */
  text: string
  /**
   * Decided by the caller: an empty button or validation text isn't missing.
   */
  isMissing: boolean
  /** What it was translated from, where the form says something else by now. */
  former?: string
  /**
   * Without it the field is read-only and “Still right” isn't offered.
   */
  onChange?: (key: string, text: string) => void
}

/** One text of the form beside its translation. */
export function TranslationRow(props: TranslationRowProps) {
  const { string, from, to, text, isMissing, former, onChange } = props
  // An open row gets the warning border and the icon. The icon is labelled “Missing” before
  // “Reworded” is considered.
  const isOpen = isMissing || former !== undefined
  const { key, defaultValue, context } = string
  // The draft starts from the stored text. The key is added here, so the caller can use the same
  // handler for every row.
  const draft = useDraft(text, (typed) => onChange?.(key, typed))
  // “Still right” sends the stored text unchanged. That isn't idle: LanguagesTab saves it together
  // with today's originals, and once those match the form's wording, isReworded no longer reports
  // the row. Both sides set their own `dir`, since one language may run from right to left and the
  // other not.
  return (
    <Card className={cn('p-3', isOpen && 'border-l-2 border-l-warning')}>
      <p className="flex items-center gap-2 text-xs">
        <Badge tone="outline" className="min-w-0 shrink font-mono">
          <span className="truncate" title={key}>
            {key}
          </span>
        </Badge>
        <span className="shrink-0 text-muted-foreground italic">{context}</span>
        {isOpen && (
          <TriangleAlert
            aria-label={isMissing ? 'Missing' : 'Reworded'}
            className="size-3.5 text-warning"
          />
        )}
      </p>
      <div className="mt-2 grid gap-3 sm:grid-cols-2">
        <div>
          <p className="mb-1 flex items-center gap-1.5 text-muted-foreground text-xs">
            <LanguageMark code={from.code} /> {from.name} (default)
          </p>
          <p dir={from.isRTL ? 'rtl' : 'ltr'} className="wrap-anywhere whitespace-pre-line py-1.5">
            {defaultValue}
          </p>
          {former && (
            <p className="wrap-anywhere text-muted-foreground text-xs">
              Translated when it was “{former}”.{' '}
              {onChange && (
                <Button
                  variant="link"
                  size="sm"
                  className="h-auto px-0"
                  onClick={() => onChange(key, text)}
                >
                  Still right
                </Button>
              )}
            </p>
          )}
        </div>
        <div>
          <p className="mb-1 flex items-center gap-1.5 text-muted-foreground text-xs">
            <LanguageMark code={to.code} /> {to.name}
            {to.isRTL && ' (RTL)'}
          </p>
          <Textarea
            {...draft}
            rows={1}
            readOnly={!onChange}
            dir={to.isRTL ? 'rtl' : 'ltr'}
            aria-label={`${defaultValue} in ${to.name}`}
            // The mark keeps the dots behind the words, also where they run from right to left.
            placeholder={`Enter ${to.name} translation...\u200E`}
            className={cn('min-h-8', isMissing && 'border-warning border-dashed')}
          />
        </div>
      </div>
    </Card>
  )
}
