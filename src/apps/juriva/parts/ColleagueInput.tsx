/*
 * Lets one colleague be picked from a list whose first choice, with the empty value, stands for
 * nobody.
 */
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Combobox } from '#core/ui/Combobox.tsx'

interface ColleagueInputProps {
  /** Empty for nobody. */
  value: string
  onValueChange: (userId: string) => void
  'aria-label'?: string
}

/** One colleague, or nobody. */
export function ColleagueInput({ value, onValueChange, ...props }: ColleagueInputProps) {
  // Guests and viewers can't be chosen, so a value that names one of them has no option in the
  // list.
  const colleagues = useColleagues().filter(({ role }) => role !== 'guest' && role !== 'viewer')
  return (
    <Combobox
      {...props}
      value={value}
      onValueChange={onValueChange}
      options={[
        { value: '', text: 'Nobody yet' },
        ...colleagues.map(({ userId, name, email }) => ({
          value: userId,
          text: name,
          detail: email,
        })),
      ]}
    />
  )
}
