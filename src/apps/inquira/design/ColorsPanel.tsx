/*
 * Edits the colours of a form's texts, accent and buttons, and the way its buttons are filled. The
 * helper color draws a row for one theme field, showing a usual colour while the field is unset.
 * That usual colour is just displayed: it gets into the theme when someone picks it. The accent
 * feeds the button rows as their usual colour, so changing it also changes what they show while
 * unset.
 */
import { Button } from '#core/ui/Button.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { FormTheme } from '#lib/forms/form.ts'
import type { PanelProps } from './DesignTab.tsx'

/**
 * Picks the theme's keys by how they end: primaryColor and buttonGradientStart pass,
 * buttonColorMode and buttonGradientDirection don't. The -? keeps undefined out of the union,
 * which optional fields would otherwise bring in.
 */
type ColorField = {
  [Key in keyof FormTheme]-?: Key extends `${string}${'Color' | 'Start' | 'End'}` ? Key : never
}[keyof FormTheme]

/** Everything of a form that has a colour of its own. */
export function ColorsPanel({ theme, onChange }: PanelProps) {
  const { primaryColor, buttonColorMode, buttonGradientDirection = 'horizontal', darkMode } = theme
  const isGradient = buttonColorMode === 'gradient'
  // Reset writes undefined, so the row falls back to its usual colour. It shows only for a field
  // that is set, and the accent has none because its own value serves as its usual colour. With an
  // accent of #be185d and no buttonColor, the "Button" row shows #be185d.
  const color = (field: ColorField, label: string, usual: string) => (
    <Field key={field} layout="row" label={label}>
      <div className="flex items-center gap-1">
        {theme[field] && field !== 'primaryColor' && (
          <Button variant="ghost" size="sm" onClick={() => onChange({ [field]: undefined })}>
            Reset
          </Button>
        )}
        <ColorButton
          label={label}
          value={theme[field] ?? usual}
          onChange={(value) => onChange({ [field]: value })}
        />
      </div>
    </Field>
  )
  return (
    <>
      {color('primaryColor', 'Accent', primaryColor)}
      {color('questionColor', 'Questions', darkMode ? '#f8fafc' : '#111827')}
      {color('answerColor', 'Answers', darkMode ? '#f8fafc' : '#111827')}
      <Switch
        label="Dark"
        description="Fields and lines for a dark background."
        checked={darkMode}
        onCheckedChange={(checked) => onChange({ darkMode: checked })}
      />
      <Field label="Buttons">
        <SegmentedControl
          label="Buttons"
          value={isGradient ? 'gradient' : 'solid'}
          onValueChange={(mode) => onChange({ buttonColorMode: mode })}
          options={[
            { value: 'solid', label: 'One colour' },
            { value: 'gradient', label: 'Gradient' },
          ]}
        />
      </Field>
      {isGradient ? (
        <>
          {color('buttonGradientStart', 'From', theme.buttonColor ?? primaryColor)}
          {color('buttonGradientEnd', 'To', '#8b5cf6')}
          <SegmentedControl
            label="Direction of the gradient"
            value={buttonGradientDirection}
            onValueChange={(direction) => onChange({ buttonGradientDirection: direction })}
            options={[
              { value: 'horizontal', label: 'Across' },
              { value: 'vertical', label: 'Down' },
              { value: 'diagonal', label: 'Diagonal' },
            ]}
          />
        </>
      ) : (
        color('buttonColor', 'Button', primaryColor)
      )}
      {color('buttonTextColor', 'Words on buttons', '#ffffff')}
    </>
  )
}
