/*
 * Loads the AI configuration and lets an administrator change services, the model of each app,
 * speech and prices in one form. Until something is changed the stored configuration is shown; the
 * first change makes an edited copy, kept beside the one it started from. The parts below take
 * their values from that copy and hand changes up, where they are merged into it. Saving sends
 * both copies, loads the stored configuration anew and only then drops the edits.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { queryClient } from '#core/data/queries.ts'
import { useDirtyFlag } from '#core/frame/UnsavedChangesGuard.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  aiApps,
  isUsable,
  namedServices,
  type OfferedModel,
  offeredModels,
  type Services,
  type SpeechChoice,
  serviceKinds,
} from '#lib/ai/services.ts'
import { type AiConfig, aiConfig, saveAiConfig } from './aiConfig.ts'
import { CustomServiceCard, ServiceCard } from './ServiceCard.tsx'

/** Which AI services there are, and the model that each app uses. */
export default function AiModels() {
  const query = useQuery(aiConfig)
  return (
    <QueryView query={query} failure="The AI configuration could not be loaded.">
      {(stored) => <ConfigForm stored={stored} />}
    </QueryView>
  )
}

function ConfigForm({ stored }: { stored: AiConfig }) {
  // Undefined while there is nothing to save. Both copies sit in one state so that they come and
  // go together.
  const [edits, setEdits] = useState<{ opened: AiConfig; edited: AiConfig }>()
  const { edited } = edits ?? {}
  const config = edited ?? stored
  // Opened is fixed at the first change. If A is opened and edited and a reload then brings B,
  // saving still passes A as the starting point. The next configuration is built from the one of
  // this render, so a change of several parts belongs in one call: a second call in the same event
  // would undo the first.
  const setEdited = (next: AiConfig) =>
    setEdits((before) => ({ opened: before?.opened ?? stored, edited: next }))
  const { modelConfig, providers, models } = config
  // Follows the edits, so it is cleared by saving and by discarding alike.
  useDirtyFlag('ai', edited !== undefined)

  // Merges one level deep only, so whoever changes custom must pass the whole list. A card removes
  // its service by handing up nothing: the flatMap below then puts an empty list in its place.
  const setProviders = (change: Partial<Services>) =>
    setEdited({ ...config, providers: { ...providers, ...change } })
  // A key given as undefined overwrites too, and that is how speech or the default model is taken
  // back.
  const setModels = (change: Partial<AiConfig['modelConfig']>) =>
    setEdited({ ...config, modelConfig: { ...modelConfig, ...change } })

  // Worked out from the edited services, so the choices below follow a change before it is saved.
  const offered = offeredModels(models, providers)
  const choices = Map.groupBy(offered, ({ group }) => group)
  const options = [...choices].map(([label, list]) => ({
    label,
    options: list.map((model) => ({ value: model.id, label: model.label, detail: model.cost })),
  }))
  // 'default' stands for no choice. For the suite's default model it is turned into undefined,
  // while for an app it is stored as it is, and adminRights.test.ts expects it to be gone on
  // loading.
  const usual = { value: 'default', label: 'Default model' }

  // The order matters. The edits are dropped last, after the stored configuration has been fetched
  // again; dropped earlier, the form would show the old values for a moment. If saving fails, the
  // lines after it don't run and the edits stay in the form. What is cached as ai-status is marked
  // stale because it may depend on this configuration.
  const save = async () => {
    if (!edits) return
    await saveAiConfig(edits.opened, edits.edited)
    await queryClient.invalidateQueries({ queryKey: ['ai-status'] })
    await queryClient.refetchQueries({ queryKey: aiConfig.queryKey })
    setEdits(undefined)
  }

  // A new service gets its id at once, ending in eight random characters. The cards are keyed by
  // it, and a model is chosen by an id like ext:own:small, with the service's id in the middle.
  // Renaming a service therefore leaves the choices intact. Prices are asked for only where a
  // model of the tier Ext is offered.
  return (
    <Form aria-label="AI configuration" onSubmit={save} className="max-w-4xl gap-8">
      <Section
        title="AI services"
        description="Keys are kept by the backend and never shown again. They go only to the address that they were entered for."
        actions={
          <Button
            variant="outline"
            size="sm"
            onClick={() =>
              setProviders({
                custom: [
                  ...providers.custom,
                  {
                    id: `custom-${crypto.randomUUID().slice(0, 8)}`,
                    name: '',
                    endpoint: '',
                    apiKey: '',
                    models: [],
                    enabled: true,
                  },
                ],
              })
            }
          >
            <Plus aria-hidden /> Add another service
          </Button>
        }
      >
        {namedServices.map((id) => (
          <ServiceCard
            key={id}
            id={id}
            service={providers[id]}
            isSaved={edited === undefined}
            onChange={(service) => setProviders({ [id]: service })}
          />
        ))}
        {providers.custom.map((service) => (
          <CustomServiceCard
            key={service.id}
            service={service}
            isSaved={edited === undefined}
            onChange={(next) =>
              setProviders({
                custom: providers.custom.flatMap((each) =>
                  each.id === service.id ? (next ?? []) : each,
                ),
              })
            }
          />
        ))}
      </Section>

      <Section title="Model of each app" description="Where an app is not to use the usual one.">
        {offered.length === 0 ? (
          <p className="text-muted-foreground">
            No model is set up yet. Switch a service on above and save its key, or name one in the
            settings file.
          </p>
        ) : (
          <Card className="grid grid-cols-1 gap-x-6 gap-y-3 @lg/view:grid-cols-2">
            <ModelChoice
              label="Default model"
              value={modelConfig.defaultModel || 'default'}
              options={[
                { label: 'Orvane', options: [{ value: 'default', label: 'The first there is' }] },
                ...options,
              ]}
              onChange={(id) => setModels({ defaultModel: id === 'default' ? undefined : id })}
            />
            {suiteApps()
              .filter(({ id }) => aiApps.some((app) => app === id))
              .map(({ id, title }) => (
                <ModelChoice
                  key={id}
                  icon={<AppIcon appId={id} className="size-5" />}
                  label={title}
                  value={modelConfig.appOverrides[id] || 'default'}
                  options={[{ label: 'Usual', options: [usual] }, ...options]}
                  onChange={(model) =>
                    setModels({ appOverrides: { ...modelConfig.appOverrides, [id]: model } })
                  }
                />
              ))}
          </Card>
        )}
      </Section>

      <Speech
        providers={providers}
        hasOwn={models.length > 0}
        choice={modelConfig.speech}
        onChange={(speech) => setModels({ speech })}
      />

      {offered.some(({ tier }) => tier === 'Ext') && (
        <Prices
          models={offered.filter(({ tier }) => tier === 'Ext')}
          prices={modelConfig.prices ?? {}}
          onChange={(prices) => setModels({ prices })}
        />
      )}

      <div className="sticky -bottom-6 -mx-1 flex items-center gap-2 bg-background px-1 py-3">
        <Button type="submit" disabled={!edited}>
          Save
        </Button>
        {edited && (
          <>
            <Button variant="ghost" onClick={() => setEdits(undefined)}>
              Discard changes
            </Button>
            <Badge tone="warning">Unsaved</Badge>
          </>
        )}
      </div>
    </Form>
  )
}

interface SpeechProps {
  providers: Services
  /** The settings file names a service. */
  hasOwn: boolean
  /**
   * Undefined means that no service is chosen; the fields for model and price are then hidden.
   */
  choice: SpeechChoice | undefined
  onChange: (choice: SpeechChoice | undefined) => void
}

/** What writes down recorded meetings. */
function Speech({ providers, hasOwn, choice, onChange }: SpeechProps) {
  // Offers only what could be used now: the settings file's service if there is one, two of the
  // named services once they are usable, and custom ones that are switched on and have an address.
  // One without a name appears as Custom.
  const services = [
    ...(hasOwn ? [{ value: 'own', label: 'The service of the settings file' }] : []),
    ...namedServices
      .filter((id) => isUsable(id, providers[id]) && ['openai', 'azure_foundry'].includes(id))
      .map((id) => ({ value: id as string, label: serviceKinds[id].label })),
    ...providers.custom
      .filter(({ enabled, endpoint }) => enabled && endpoint)
      .map(({ id, name }) => ({ value: id, label: name || 'Custom' })),
  ]
  // Where a first choice starts. The empty service is always replaced, because the other fields
  // appear only after one is chosen.
  const usual = { service: '', model: 'whisper-1', pricePerMinute: 0.006 }
  // Later spreads win. Choosing own at first gives own, whisper-1 and 0.006; switching to another
  // service afterwards keeps the model and price that were set.
  const change = (next: Partial<SpeechChoice>) => onChange({ ...usual, ...choice, ...next })
  // Choosing None hands up undefined and so forgets model and price as well. In the price field an
  // emptied text is not handed up, so the last price stays, and a negative one becomes 0.
  return (
    <Section
      title="Speech"
      description="Writes down recorded meetings. Any service will do that takes sound at “/audio/transcriptions”, one of your own included."
    >
      <Card className="grid items-end gap-4 @lg/view:grid-cols-3">
        <Field label="Service">
          <Select
            value={choice?.service ?? ''}
            onValueChange={(service) => (service ? change({ service }) : onChange(undefined))}
            options={[{ value: '', label: 'None' }, ...services]}
          />
        </Field>
        {choice && (
          <>
            <Field label="Model">
              <Input
                value={choice.model}
                onValueChange={(model) => change({ model: model.trim() })}
              />
            </Field>
            <Field label="Price">
              <NumericInput
                prefix="$"
                suffix="a minute"
                step="0.001"
                value={String(choice.pricePerMinute)}
                onChange={(price) =>
                  price !== '' && change({ pricePerMinute: Math.max(0, Number(price)) })
                }
              />
            </Field>
          </>
        )}
      </Card>
    </Section>
  )
}

interface ModelChoiceProps {
  icon?: React.ReactNode
  label: string
  value: string
  /**
   * In groups, each with its own heading. The value is a model's id, or 'default'.
   */
  options: { label: string; options: { value: string; label: string; detail?: string }[] }[]
  onChange: (id: string) => void
}

function ModelChoice({ icon, label, value, options, onChange }: ModelChoiceProps) {
  // If the service of ext:own:small is switched off, that id is in none of the groups. It is then
  // added under Gone with the bare id as its label, as there is no other name for it any more.
  const isKnown = options.some((group) => group.options.some((option) => option.value === value))
  return (
    <div className="flex min-w-0 items-center gap-2.5">
      {icon}
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <Select
        aria-label={`Model of ${label}`}
        className="w-44"
        value={value}
        onValueChange={onChange}
        // A model that is gone stays to be seen until another one is chosen.
        options={
          isKnown ? options : [...options, { label: 'Gone', options: [{ value, label: value }] }]
        }
      />
    </div>
  )
}

interface PricesProps {
  models: readonly OfferedModel[]
  /**
   * By model id, the price of sent tokens first and of received ones second, in dollars a million.
   * A model without an entry is shown at its usual price.
   */
  prices: Record<string, [number, number]>
  onChange: (prices: Record<string, [number, number]>) => void
}

/** Everyone's monthly limit is counted by these. */
function Prices({ models, prices, onChange }: PricesProps) {
  // The id is taken apart at its colons, and the name is joined again because it may contain some:
  // ext:openai:a:b gives the service openai and the model a:b. For ext:own:small there is no kind
  // called own, so the result is 15 and 75, as for a model that has no listed price.
  const usualOf = (id: string): [number, number] => {
    const [, service, ...name] = id.split(':')
    const kind = serviceKinds[service as keyof typeof serviceKinds]
    return kind?.models.find((model) => model.id === name.join(':'))?.price ?? [15, 75]
  }
  return (
    <Section
      title="Prices"
      description="In US dollars for a million tokens. Everyone’s monthly limit is counted by them."
    >
      <Card className="flex flex-col gap-2">
        {models.map(({ id, label }) => {
          // What was entered goes before the usual price, a 0 included.
          const price = prices[id] ?? usualOf(id)
          return (
            <div key={id} className="flex flex-wrap items-center gap-2">
              <span className="min-w-40 flex-1 truncate">{label}</span>
              {(['sent', 'received'] as const).map((direction, i) => (
                <PriceInput
                  key={direction}
                  label={`Price of ${label}, ${direction}`}
                  unit={direction}
                  price={price[i]!}
                  usual={usualOf(id)[i]!}
                  onChange={(amount) => {
                    // Copied because the pair may belong to the stored configuration or to the
                    // list of usual prices, which must not change. The pair is stored whole: with
                    // 15 and 75, setting the first to 3 stores 3 and 75, so the second is then
                    // fixed too.
                    const next: [number, number] = [...price]
                    next[i] = amount
                    onChange({ ...prices, [id]: next })
                  }}
                />
              ))}
            </div>
          )
        })}
      </Card>
    </Section>
  )
}

interface PriceInputProps {
  label: string
  unit: string
  price: number
  usual: number
  onChange: (price: number) => void
}

/** An emptied field means the usual price: at none, nobody's limit would count that model. */
function PriceInput({ label, unit, price, usual, onChange }: PriceInputProps) {
  // The text as typed, while the field is being edited. Shown straight from the number, “1.50”
  // would turn into “1.5” under the typist's hands. Leaving the field clears it, and the price in
  // force is shown again.
  const [typed, setTyped] = useState<string>()
  return (
    <NumericInput
      aria-label={label}
      className="w-32"
      prefix="$"
      suffix={unit}
      step="0.01"
      value={typed ?? String(price)}
      onChange={(text) => {
        setTyped(text)
        // Number('') would be 0, so the empty text is caught first. With a usual price of 15,
        // emptying the field hands up 15 while it still looks empty, and 15 appears on leaving it.
        onChange(text === '' ? usual : Number(text))
      }}
      onLeave={() => setTyped(undefined)}
    />
  )
}
