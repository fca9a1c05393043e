import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { cn } from '#core/ui/cn.ts'
import { Flag } from '#core/ui/Flag.tsx'
import { Input } from '#core/ui/Input.tsx'
import { jurisdictionLayout, regionProfiles } from '../settings/regionProfiles.ts'

const other = 'other'

const kingdom = 'United Kingdom, Great Britain, UK'
/** The countries by whose names people look for a part of them. */
const countries: Record<string, string> = {
  'England & Wales': kingdom,
  Scotland: kingdom,
  'Northern Ireland': kingdom,
}

/** Each region with its jurisdictions; the first one of several stands below their shared title. */
const layout = [
  ...jurisdictionLayout.flatMap(({ title, regions }) =>
    regions.map((code, position) => {
      const { flag, label, jurisdictions } = regionProfiles[code]
      return {
        label,
        heading: (
          <>
            {title && position === 0 && (
              <span className="mb-1 block text-2xs uppercase tracking-wide">{title}</span>
            )}
            <Flag>{flag}</Flag> {label}
          </>
        ),
        options: jurisdictions.map((name) => ({
          value: name,
          text: name,
          keywords: code === 'us' ? 'United States, USA' : countries[name],
        })),
      }
    }),
  ),
  { label: 'Elsewhere', options: [{ value: other, text: 'Other (type your own)…' }] },
]

const known = new Set(Object.values(regionProfiles).flatMap((profile) => profile.jurisdictions))

interface JurisdictionSelectProps {
  value: string
  onChange: (jurisdiction: string) => void
  /** Told when a choice is final: picked from the list, or typed and left. */
  onCommit?: (jurisdiction: string) => void
  id?: string
  className?: string
  placeholder?: string
  disabled?: boolean
}

/** Where a company is registered: from the list, or in one's own words. */
export function JurisdictionSelect({
  value,
  onChange,
  onCommit,
  id,
  className,
  placeholder = 'Select jurisdiction',
  disabled,
}: JurisdictionSelectProps) {
  const [isTyping, setTyping] = useState(false)

  if (!isTyping && (value === '' || known.has(value))) {
    return (
      <Combobox
        id={id}
        options={layout}
        value={known.has(value) ? value : null}
        placeholder={placeholder}
        emptyText="Not listed. Choose “Other” at the end of the whole list."
        disabled={disabled}
        className={className}
        onValueChange={(choice) => {
          if (choice === other) {
            setTyping(true)
            onChange('')
          } else {
            onChange(choice)
            onCommit?.(choice)
          }
        }}
      />
    )
  }
  return (
    <div className={cn('flex gap-2', className)}>
      <Input
        id={id}
        value={value}
        placeholder="Type a jurisdiction"
        autoFocus={value === ''}
        disabled={disabled}
        onValueChange={(text) => {
          // A cleared field stays a field.
          setTyping(true)
          onChange(text)
        }}
        onBlur={() => onCommit?.(value)}
      />
      <Button
        variant="outline"
        disabled={disabled}
        onClick={() => {
          setTyping(false)
          if (!known.has(value)) onChange('')
        }}
      >
        Pick from list
      </Button>
    </div>
  )
}
