/*
 * Lists the marketplace items with a switch each, which turns an item on or off for everyone. What
 * is kept is the list of disabled ids, so an item missing from that list counts as on. Switching
 * calls the database function switch_plugin and also describes how the cached list of ids will
 * look afterwards.
 */
import { itemKinds, marketplaceItems } from '#apps/bazaro/public.ts'
import { useDisabledPlugins } from '#core/apps/addIns.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Switch } from '#core/ui/Switch.tsx'

const switchPlugin = (id: string, isOn: boolean) =>
  write<void>({
    run: () => callDatabase('switch_plugin', { p_id: id, p_is_on: isOn }),
    changes: ['app_settings'],
    expect: {
      key: ['disabled-plugins'],
      // Works out the new list of disabled ids. The id is taken out first in both cases, so
      // switching off twice can't enter it twice: from a and b, switching a on leaves b, and
      // switching b off gives a and b again. Without a cached list the result stays undefined
      // rather than a list of one.
      update: (ids) => {
        const others = (ids as string[] | undefined)?.filter((each) => each !== id)
        return others && (isOn ? others : [...others, id])
      },
    },
  })

/** What the marketplace offers, switched on or off for everyone. */
export default function Plugins() {
  const disabled = useDisabledPlugins()
  return (
    <Section
      className="max-w-3xl"
      title="Marketplace"
      description="What is off here is missing from the marketplace and from everyone’s home page and sidebar. Nothing in it is lost."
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
              onCheckedChange={(isOn) => void switchPlugin(id, isOn)}
            />
          </Field>
        ))}
      </SettingList>
    </Section>
  )
}
