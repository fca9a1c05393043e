import { ChevronDown } from 'lucide-react'
import { currencyTable, findCurrency } from '#lib/currency.ts'
import { Button } from './Button.tsx'
import { Combobox } from './Combobox.tsx'
import { cn } from './cn.ts'
import { Flag } from './Flag.tsx'

const options = currencyTable.map(({ code, name, symbol, flag }) => ({
  value: code,
  text: `${code} ${name}`,
  row: (
    <>
      <Flag>{flag}</Flag>
      <span className="font-semibold">{code}</span>
      <span className="min-w-0 flex-1 truncate">{name}</span>
      <span className="text-muted-foreground">{symbol}</span>
    </>
  ),
}))

interface CurrencyPickerProps {
  value: string
  onChange: (code: string) => void
  /** An adornment stands inside another field. */
  variant?: 'select' | 'adornment'
  className?: string
  disabled?: boolean
  'aria-label'?: string
}

export function CurrencyPicker({
  value,
  onChange,
  variant = 'select',
  className,
  disabled,
  'aria-label': label,
}: CurrencyPickerProps) {
  const currency = findCurrency(value)
  const isAdornment = variant === 'adornment'
  return (
    <Combobox
      options={options}
      value={value}
      onValueChange={onChange}
      disabled={disabled}
      searchPlaceholder="Search currencies…"
      emptyText="No currency found."
      popupClassName="w-65"
      aria-label={label ?? (isAdornment ? `Currency: ${value}` : 'Currency')}
      trigger={
        <Button
          variant={isAdornment ? 'ghost' : 'outline'}
          size={isAdornment ? 'sm' : 'default'}
          className={cn(!isAdornment && 'w-full justify-start font-normal', className)}
        >
          {currency && <Flag>{currency.flag}</Flag>}
          <span className="truncate">
            {value || 'Choose a currency'}
            {!isAdornment && currency && ` — ${currency.name}`}
          </span>
          <ChevronDown aria-hidden className="ml-auto text-muted-foreground" />
        </Button>
      }
    />
  )
}
