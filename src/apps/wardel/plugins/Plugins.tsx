import { itemKinds, marketplaceItems } from '#apps/bazaro/public.ts'
import { useDisabledPlugins } from '#core/apps/addIns.ts'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Switch } from '#core/ui/Switch.tsx'

const saveDisabled = (ids: string[]) =>
  write<void>({
    run: async () => {
      const row = { key: 'disabled_plugins', value: { ids } as Json }
      dataOf(await supabase.from('app_settings').upsert(row).select('key').single())
    },
    changes: ['app_settings'],
    expect: { key: ['disabled-plugins'], update: () => ids },
  })

/** What the marketplace offers, switched on or off for everyone. */
export default function Plugins() {
  const disabled = useDisabledPlugins()
  return (
    <Section
      className="max-w-3xl"
      title="Marketplace"
      description="What is off here is missing from the marketplace and from everyone’s sidebar. Its address still opens, and nothing in it is lost."
    >
      <SettingList>
        {marketplaceItems().map(({ id, name, description, type }) => (
          <Field
            key={id}
            layout="row"
            help={description}
            label={
              <span className="flex items-center gap-2">
                {name} <Badge tone="outline">{itemKinds[type].label}</Badge>
              </span>
            }
          >
            <Switch
              checked={!disabled.includes(id)}
              onCheckedChange={(isOn) =>
                void saveDisabled(isOn ? disabled.filter((each) => each !== id) : [...disabled, id])
              }
            />
          </Field>
        ))}
      </SettingList>
    </Section>
  )
}
