/*
 * Draws the cards on which an administrator sets up AI services, one kind for the built-in
 * services and one for custom ones. The cards keep no copy of the settings: each keystroke or
 * switch builds a whole new service object and hands it to the parent, which passes it back as a
 * prop. Both kinds share a frame that hides the fields of a disabled service. Only passing things
 * live here, namely whether a key is shown and how the last test went.
 */
import { CircleCheck, CircleX, Eye, EyeOff, Trash, Zap } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type CustomService,
  type NamedService,
  type ServiceSettings,
  secretMark,
  serviceKinds,
} from '#lib/ai/services.ts'
import { ListField } from '../parts/ListField.tsx'

interface ServiceCardProps {
  id: NamedService
  service: ServiceSettings
  /** Only what is saved can be tried. */
  isSaved: boolean
  /**
   * Receives the complete settings, not just the changed field, so the parent can put them in
   * place of the old ones.
   */
  onChange: (service: ServiceSettings) => void
}

export function ServiceCard({ id, service, isSaved, onChange }: ServiceCardProps) {
  // Lays the change over the service of the current render, so fields this card doesn't show are
  // carried along untouched.
  const edit = (change: Partial<ServiceSettings>) => onChange({ ...service, ...change })
  // Builds the field for one of the three secrets. A secret that was never set is shown as empty
  // text, which keeps the input controlled from the start.
  const secret = (key: 'apiKey' | 'accessKeyId' | 'secretAccessKey', label: string) => (
    <KeyField
      label={label}
      value={service[key] ?? ''}
      onChange={(value) => edit({ [key]: value })}
    />
  )
  // Every service gets the API key field; Bedrock adds a region and a pair of access keys, Azure
  // an endpoint and its deployments. The test sits in the frame's header and is disabled while
  // there are unsaved changes.
  return (
    <Frame
      name={serviceKinds[id].label}
      enabled={service.enabled}
      onSwitch={(enabled) => edit({ enabled })}
      test={<TestButton provider={id} disabled={!isSaved} />}
    >
      {secret('apiKey', 'API key')}
      {id === 'bedrock' && (
        <>
          <TextField
            label="Region"
            value={service.region ?? ''}
            onChange={(region) => edit({ region })}
          />
          {secret('accessKeyId', 'Access key id, without an API key')}
          {secret('secretAccessKey', 'Secret access key')}
        </>
      )}
      {id === 'azure_foundry' && (
        <>
          <TextField
            label="Endpoint"
            placeholder="https://"
            value={service.endpoint ?? ''}
            onChange={(endpoint) => edit({ endpoint })}
          />
          <ListField
            name="deployments"
            label="Deployments"
            help="One name a line."
            value={service.deployments ?? []}
            onChange={(deployments) => edit({ deployments })}
          />
        </>
      )}
    </Frame>
  )
}

interface CustomServiceCardProps {
  service: CustomService
  isSaved: boolean
  /** Nothing removes it. */
  onChange: (service: CustomService | undefined) => void
}

/** Any other service that takes questions in the usual form. */
export function CustomServiceCard({ service, isSaved, onChange }: CustomServiceCardProps) {
  // The id comes along with the spread, so renaming a service doesn't change which one it is.
  const edit = (change: Partial<CustomService>) => onChange({ ...service, ...change })
  // An emptied name falls back to Custom in the heading, and to a general wording on the remove
  // button, so both keep a label while somebody retypes it. The test goes by id and does not
  // depend on the name.
  return (
    <Frame
      name={service.name || 'Custom'}
      enabled={service.enabled}
      onSwitch={(enabled) => edit({ enabled })}
      test={
        <>
          <TestButton provider={service.id} disabled={!isSaved} />
          <IconButton
            icon={Trash}
            size="icon-sm"
            label={`Remove ${service.name || 'this service'}`}
            onClick={() => onChange(undefined)}
          />
        </>
      }
    >
      <TextField label="Name" value={service.name} onChange={(name) => edit({ name })} />
      <TextField
        label="Endpoint"
        placeholder="https://api.example.com/v1"
        value={service.endpoint}
        onChange={(endpoint) => edit({ endpoint })}
      />
      <KeyField label="API key" value={service.apiKey} onChange={(apiKey) => edit({ apiKey })} />
      <ListField
        name="models"
        label="Models"
        help="One name a line."
        value={service.models}
        onChange={(models) => edit({ models })}
      />
    </Frame>
  )
}

interface FrameProps {
  name: string
  enabled: boolean
  onSwitch: (enabled: boolean) => void
  /**
   * Shown beside the switch while the service is enabled. For a custom service it holds the remove
   * button too, so a disabled one must be switched on before it can be removed.
   */
  test: ReactNode
  children: ReactNode
}

/**
 * Switching off unmounts the fields and the test. What was typed survives, since it lives in the
 * parent, but a shown key is hidden again and a test result is gone after switching back on.
 */
const Frame = ({ name, enabled, onSwitch, test, children }: FrameProps) => (
  <Card className="flex flex-col gap-4">
    <div className="flex flex-wrap items-center gap-3">
      <div className="min-w-32 flex-1">
        <Switch checked={enabled} onCheckedChange={onSwitch} label={name} />
      </div>
      {enabled && test}
    </div>
    {enabled && (
      <div className="grid grid-cols-1 items-start gap-4 @lg/view:grid-cols-2">{children}</div>
    )}
  </Card>
)

interface TextFieldProps {
  label: string
  value: string
  placeholder?: string
  onChange: (text: string) => void
}

const TextField = ({ label, value, placeholder, onChange }: TextFieldProps) => (
  <Field label={label}>
    <Input value={value} placeholder={placeholder} onValueChange={onChange} />
  </Field>
)

/** What is stored is only a mark here; typing replaces it. */
function KeyField({ label, value, placeholder = 'Enter API key...', onChange }: TextFieldProps) {
  // Each field has its own state, so showing one key leaves the others masked.
  const [isShown, setShown] = useState(false)
  // Compares the whole value with the mark, so the first edit turns the field into an ordinary one
  // and enables the eye button.
  const isStored = value === secretMark
  // Focus selects the entire mark, so that typing overwrites it. If the cursor is moved and text
  // is added to dots instead, the dots are stripped before the value is passed on: ••a becomes a.
  // Without this, part of the mark could be saved as a key. The eye is disabled for a stored key
  // because there is only the mark to show.
  return (
    <Field label={label} help={isStored ? 'A key is stored. Type to replace it.' : undefined}>
      <div className="relative">
        <Input
          type={isShown ? 'text' : 'password'}
          autoComplete="off"
          className="pr-9 font-mono text-xs"
          value={value}
          placeholder={placeholder}
          onFocus={(event) => isStored && event.currentTarget.select()}
          onValueChange={(text) => onChange(text.replaceAll('•', ''))}
        />
        <IconButton
          icon={isShown ? EyeOff : Eye}
          size="icon-sm"
          label={isShown ? 'Hide the key' : 'Show the key'}
          disabled={isStored}
          className="absolute top-0.5 right-0.5"
          onClick={() => setShown(!isShown)}
        />
      </div>
    </Field>
  )
}

/**
 * Both outcomes of a test in one shape: latencyMs goes with a success, error with a failure.
 */
interface TestResult {
  ok: boolean
  latencyMs?: number
  error?: string
}

/**
 * Sends just the provider's id, not the settings on screen. That is why the callers disable it
 * until the changes are saved.
 */
function TestButton({ provider, disabled }: { provider: string; disabled: boolean }) {
  const [result, setResult] = useState<TestResult>()
  const test = async () => {
    // Takes the old verdict away first, so it can't be mistaken for the outcome of the test now
    // running.
    setResult(undefined)
    // The second handler turns a rejected call into a failed result, so the click handler doesn't
    // reject and the reason appears beside the button. An Error with an empty message still gets a
    // text, and a thrown value that is no Error gets a general one.
    setResult(
      await callFunction('wardel-ai-config', { action: 'test', provider }).then(
        (answer) => answer as TestResult,
        (error: unknown) => ({
          ok: false,
          error:
            error instanceof Error
              ? error.message || 'Test failed'
              : 'An unexpected error occurred',
        }),
      ),
    )
  }
  // The status role lets screen readers announce the outcome when it appears. A failure without a
  // reason of its own reads Failed.
  return (
    <span className="flex items-center gap-2">
      {result && (
        <span
          role="status"
          className={`wrap-anywhere flex max-w-96 items-start gap-1 text-xs ${result.ok ? 'text-success' : 'text-destructive'}`}
        >
          {result.ok ? (
            <CircleCheck aria-hidden className="mt-0.5 size-3.5 shrink-0" />
          ) : (
            <CircleX aria-hidden className="mt-0.5 size-3.5 shrink-0" />
          )}
          {result.ok ? `It answers within ${result.latencyMs} ms` : (result.error ?? 'Failed')}
        </span>
      )}
      <Button variant="outline" size="sm" disabled={disabled} onClick={test}>
        <Zap aria-hidden /> Test
      </Button>
    </span>
  )
}
