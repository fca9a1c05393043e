/*
 * Edits the `theme_settings` record: which theme is the default, which ones are offered, whether
 * people may choose, and the brand's name, tagline, colours and style sheet. `useSetting` supplies
 * the record and `SettingForm` hands its current values and `edit` to the function below, so every
 * control is drawn from `values` and reports a change as a small patch. Nothing is held in the
 * panel itself. Theme cards come in one section per category, and a preset whose category is not
 * in `themeCategories` would have no card.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { themeCategories, themePresets } from '#core/theme/themePresets.ts'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { NotInForce, SettingForm } from '../parts/SettingForm.tsx'
import { settingRules } from '../parts/settingRules.ts'
import { useSetting } from '../parts/useSetting.ts'
import { ThemeCard } from './ThemeCard.tsx'

/**
 * Keys of `brandColors`, in the order of their fields; the label is made from the key, so `accent`
 * reads "Accent colour". Every key but `primary` carries the `NotInForce` mark, so a key added
 * here gets that mark too until the condition below is changed.
 */
const colors = ['primary', 'accent', 'background', 'foreground'] as const

/** The look that everyone starts with, and what else people may choose. */
export default function ThemesPanel() {
  // A switch rebuilds `enabledThemes` from the presets instead of adding to the old list. This
  // keeps the order of the presets, rules out duplicates and drops ids that no preset has any
  // more: with presets a, b, c and the list c, a, switching b on gives a, b, c. Choosing a default
  // changes `defaultThemeId` alone and leaves that list as it is. A new colour goes out with a
  // copy of all `brandColors`, so that the patch holds the other colours as well.
  const setting = useSetting('theme_settings', settingRules.theme_settings)
  return (
    <SettingForm label="Themes" setting={setting}>
      {(values, edit) => (
        <>
          {Object.entries(themeCategories).map(([category, label]) => (
            <section key={category} aria-label={label} className="not-first:mt-6">
              <h3 className="mb-2 font-medium">{label}</h3>
              <div className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-3">
                {themePresets
                  .filter((theme) => theme.category === category)
                  .map((theme) => (
                    <ThemeCard
                      key={theme.id}
                      theme={theme}
                      isDefault={theme.id === values.defaultThemeId}
                      isEnabled={values.enabledThemes.includes(theme.id)}
                      onDefault={() => edit({ defaultThemeId: theme.id })}
                      onEnable={(isOn) =>
                        edit({
                          enabledThemes: themePresets
                            .map(({ id }) => id)
                            .filter((id) =>
                              id === theme.id ? isOn : values.enabledThemes.includes(id),
                            ),
                        })
                      }
                    />
                  ))}
              </div>
            </section>
          ))}
          <SettingList title="Choice">
            <Field
              layout="row"
              label="People may choose a look of their own"
              help="When this is off, everyone has the default theme or that of their workspace."
            >
              <Switch
                checked={values.allowUserChoice}
                onCheckedChange={(allowUserChoice) => edit({ allowUserChoice })}
              />
            </Field>
          </SettingList>
          <SettingList title="Brand">
            <Field layout="row" label="Name" name="brandName" help="At the top of the home page.">
              <Input
                name="brandName"
                maxLength={40}
                value={values.brandName}
                onValueChange={(brandName) => edit({ brandName })}
              />
            </Field>
            <Field layout="row" label="Tagline" name="brandTagline">
              <Input
                name="brandTagline"
                maxLength={100}
                value={values.brandTagline}
                onValueChange={(brandTagline) => edit({ brandTagline })}
              />
            </Field>
            {colors.map((key) => (
              <Field
                key={key}
                layout="row"
                help={
                  key === 'primary'
                    ? 'Once you change it, it takes the place of the default theme’s accent.'
                    : undefined
                }
                label={
                  <span className="flex items-center gap-2">
                    {key[0]!.toUpperCase() + key.slice(1)} colour{' '}
                    {key !== 'primary' && <NotInForce />}
                  </span>
                }
              >
                <ColorButton
                  label={`${key} colour`}
                  value={values.brandColors[key]}
                  onChange={(color) =>
                    edit({ brandColors: { ...values.brandColors, [key]: color } })
                  }
                />
              </Field>
            ))}
            <Field
              name="customCss"
              label={
                <span className="flex items-center gap-2">
                  Style sheet <NotInForce />
                </span>
              }
            >
              <Textarea
                name="customCss"
                className="font-mono"
                value={values.customCss}
                onChange={(event) => edit({ customCss: event.target.value })}
              />
            </Field>
          </SettingList>
        </>
      )}
    </SettingForm>
  )
}
