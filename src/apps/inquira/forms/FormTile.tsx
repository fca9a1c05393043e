/*
 * Draws a form's icon on a gradient from its primary colour to a paler one, hidden from screen
 * readers as mere decoration.
 */
import { ListChecks } from 'lucide-react'
import { cleanTheme } from '#lib/forms/theme.ts'
import type { Form } from '../records/forms.ts'

/** A form's icon in its own colour. */
export function FormTile({ theme }: Pick<Form, 'theme'>) {
  // `Object` makes an empty object of null, so `cleanTheme` gets an object in that case as well.
  const { primaryColor } = cleanTheme(Object(theme))
  return (
    <span
      aria-hidden
      className="grid size-9 shrink-0 place-items-center rounded-md text-white"
      style={{
        background: `linear-gradient(135deg, ${primaryColor}, color-mix(in srgb, ${primaryColor} 66%, transparent))`,
      }}
    >
      <ListChecks className="size-4.5" />
    </span>
  )
}
