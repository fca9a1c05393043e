import { Check, PenLine } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import { type CeremonyField, type FilledPlace, isFixed } from '#lib/signing/ceremony.ts'
import { fieldText } from '#lib/signing/fieldText.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { type Place, placeOn, type Size, textSizeOn } from '#lib/signing/places.ts'
import type { FieldValue } from './useSigningCeremony.ts'

interface SigningFieldOverlayProps {
  fields: readonly CeremonyField[]
  /** What others have filled in. */
  others?: readonly FilledPlace[]
  pageNumber: number
  /** The page as it is shown, in pixels. */
  size: Size
  filledFields: Readonly<Record<string, FieldValue>>
}

/** Marks a signer's fields on a page, and shows what is in them. The page below takes all presses. */
export function SigningFieldOverlay({
  fields,
  others = [],
  pageNumber,
  size,
  filledFields,
}: SigningFieldOverlayProps) {
  const own = fields.filter((field) => field.page_number === pageNumber && !isFixed(field))
  const fixed = fields
    .filter(isFixed)
    .map((field) => ({ ...field, value: field.default_value ?? '' }))
  const strange = [...others, ...fixed].filter(({ page_number }) => page_number === pageNumber)
  if (own.length + strange.length === 0) return null
  // On a phone's small page the names of the fields would hide the text.
  const hasNames = size.width >= 560
  return (
    <div className="pointer-events-none absolute inset-0">
      {strange.map((field) => (
        <div key={field.id} className="absolute flex items-center" style={boxOf(size, field)}>
          <Value size={size} field={field} />
        </div>
      ))}
      {own.map((field) => {
        const value = filledFields[field.id]
        const byHand = isSignedByHand(field.field_type)
        return (
          <div
            key={field.id}
            data-field={field.id}
            className={cn(
              'absolute flex scroll-m-40 items-center rounded-xs border',
              value
                ? 'border-green-600/70 bg-green-500/10'
                : byHand
                  ? 'border-amber-500 bg-amber-400/25 motion-safe:animate-pulse'
                  : 'border-primary-fill border-dashed bg-primary-fill/10',
            )}
            style={boxOf(size, field)}
          >
            {value ? (
              <>
                <Value size={size} field={{ ...field, value: String(value) }} />
                {hasNames && (
                  <Tag className="bg-green-700">
                    <Check aria-hidden className="size-3" /> Done
                  </Tag>
                )}
              </>
            ) : byHand ? (
              <Tag className="bg-amber-700">
                <PenLine aria-hidden className="size-3" /> Sign here
              </Tag>
            ) : (
              hasNames && <Tag className="bg-primary-fill">{field.label || 'Fill'}</Tag>
            )}
          </div>
        )
      })}
    </div>
  )
}

function Tag({ className, children }: { className: string; children: React.ReactNode }) {
  return (
    <span
      className={cn(
        'absolute -top-4 left-0 flex h-4 max-w-40 items-center gap-0.5 truncate rounded-t-xs px-1 font-medium text-[10px] text-white leading-4',
        className,
      )}
    >
      {children}
    </span>
  )
}

function Value({
  size,
  field,
}: {
  size: Size
  field: Pick<FilledPlace, 'field_type' | 'value' | 'font_size'>
}) {
  if (isSignedByHand(field.field_type)) {
    return (
      <img
        src={field.value}
        alt="Signature"
        className="size-full object-contain object-left-bottom"
      />
    )
  }
  if (field.field_type === 'checkbox') {
    return (
      <span
        className="w-full overflow-hidden text-center font-bold text-black leading-tight"
        style={{ fontSize: textSizeOn(size, field.font_size) }}
      >
        X
      </span>
    )
  }
  return (
    <FittedText
      text={fieldText(field)}
      isLong={field.field_type === 'textarea'}
      size={textSizeOn(size, field.font_size)}
      smallest={textSizeOn(size, 5)}
    />
  )
}

interface FittedTextProps {
  text: string
  /** With lines of its own, from the top. */
  isLong: boolean
  size: number
  smallest: number
}

/** A text in its field as the signed file will have it: on several lines, and smaller where it needs to be. */
function FittedText({ text, isLong, size, smallest }: FittedTextProps) {
  const shown = useRef<HTMLSpanElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text takes other room
  useLayoutEffect(() => {
    const { current: span } = shown
    const room = span?.parentElement?.clientHeight
    if (!span || !room) return
    let now = size
    const fitsNow = () => {
      span.style.fontSize = `${now}px`
      const isOneLine = !isLong && span.scrollHeight < now * 2
      return isOneLine || span.scrollHeight <= room + 1
    }
    while (!fitsNow() && now > smallest) now = Math.max(smallest, now * 0.92)
  }, [text, isLong, size, smallest])
  return (
    <span
      ref={shown}
      className={cn(
        // Without a transition, each size can be measured at once.
        'w-full break-words text-black leading-tight transition-none',
        isLong && 'self-start whitespace-pre-wrap',
      )}
    >
      {text}
    </span>
  )
}

function boxOf(size: Size, stored: Place) {
  const { x, y, width, height } = placeOn(size, stored)
  return { left: x, top: y, width, height }
}
