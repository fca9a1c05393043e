import { ChevronDown, ChevronsUpDown } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { Combobox } from './Combobox.tsx'
import { cn } from './cn.ts'
import { controlClass } from './controlClass.ts'

export interface Currency {
  /** Three capital letters. */
  code: string
  name: string
  symbol: string
  flag?: ReactNode
}

interface CurrencyPickerProps {
  currencies: Currency[]
  value: string
  onChange: (code: string) => void
  /** An adornment stands inside another field, such as an amount's. */
  variant?: 'select' | 'adornment'
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

export function CurrencyPicker({
  currencies,
  value,
  onChange,
  variant = 'select',
  disabled,
  className,
  'aria-label': label = variant === 'select' ? 'Currency' : `Currency: ${value}`,
}: CurrencyPickerProps) {
  const options = useMemo(
    () =>
      currencies.map(({ code, name, symbol, flag }) => ({
        value: code,
        text: `${code} ${name}`,
        row: (
          <>
            {flag}
            <strong className="font-semibold">{code}</strong>
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <span className="text-muted-foreground">{symbol}</span>
          </>
        ),
      })),
    [currencies],
  )
  const chosen = currencies.find(({ code }) => code === value.toUpperCase())
  const adornment = variant === 'adornment'

  return (
    <Combobox
      options={options}
      value={value}
      onValueChange={onChange}
      disabled={disabled}
      aria-label={label}
      searchPlaceholder="Search currencies…"
      emptyText="No currency found."
      popupClassName="w-65"
      trigger={
        <button
          type="button"
          className={cn(
            'flex items-center gap-1.5 [&_svg]:size-4',
            adornment
              ? 'h-6 rounded-sm px-1 text-muted-foreground hover:bg-accent hover:text-foreground'
              : cn(controlClass, 'h-8 gap-2 px-2.5 text-left'),
            className,
          )}
        >
          {chosen?.flag}
          <span className={adornment ? undefined : 'min-w-0 flex-1 truncate'}>
            {value}
            {!adornment && chosen && ` — ${chosen.name}`}
          </span>
          {adornment ? (
            <ChevronDown aria-hidden className="text-muted-foreground" />
          ) : (
            <ChevronsUpDown aria-hidden className="text-muted-foreground" />
          )}
        </button>
      }
    />
  )
}
