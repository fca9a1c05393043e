/*
 * Shows the inputs that fit the type of one email block and reports each edit as a whole new
 * content object. Nothing is stored here: values come from the props, so the caller has to pass
 * the changed block back before an input shows the new value. Most types merge one changed key
 * into the old content, while a dynamic block gets its content replaced by the chosen rule. The
 * content is loose JSON, so strings, lists and nested objects are read through helpers with a
 * fallback.
 */
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { EmailBlock } from '#lib/marketing/emailBlocks.ts'
import { type JsonObject, readList, readObject, readText } from '#lib/read.ts'
import { socialProfiles } from '../assets/brandKit.ts'
import { PictureChoice } from '../assets/PictureChoice.tsx'
import { dynamicRules } from '../records/content.ts'

interface BlockFieldsProps {
  workspaceId: string
  block: EmailBlock
  onChange: (content: JsonObject) => void
}

/**
 * Presets for the button colour. The first one is also what a button without a stored colour
 * shows.
 */
const colors = ['#e11d48', '#2563eb', '#059669', '#d97706', '#1a1a2e']

/** What a block of each type asks for. */
export function BlockFields({ workspaceId, block, onChange }: BlockFieldsProps) {
  const { type, content } = block
  const text = (key: string) => readText(content[key], '')
  // Takes the key first, so change('color') can be passed on as a handler. With { text: 'Go',
  // color: '#e11d48' }, change('color')('#2563eb') reports { text: 'Go', color: '#2563eb' };
  // without the spread the label would be lost.
  const change = (key: string) => (value: unknown) => onChange({ ...content, [key]: value })
  // Called as a function for its markup rather than used as a component. A component defined in
  // here would be a new type on each render, and its input would lose the focus while somebody
  // types.
  const line = (key: string, label: string, placeholder?: string) => (
    <Field label={label}>
      <Input value={text(key)} onValueChange={change(key)} placeholder={placeholder} />
    </Field>
  )
  switch (type) {
    case 'header':
      return <Input aria-label="Heading" value={text('text')} onValueChange={change('text')} />
    case 'text':
      return (
        <Textarea
          aria-label="Text"
          rows={4}
          value={text('text')}
          onChange={({ target }) => change('text')(target.value)}
          placeholder="Dear {{first_name}}, …"
        />
      )
    case 'image':
      return (
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
          <PictureChoice workspaceId={workspaceId} value={text('url')} onChange={change('url')} />
          {line('alt', 'What it shows', 'For those who can’t see it')}
        </div>
      )
    case 'button':
      return (
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
          {line('text', 'Label')}
          {line('url', 'Link', 'https://')}
          <ColorPalette
            label="Colour"
            value={text('color') || '#e11d48'}
            onChange={change('color')}
            presets={colors}
          />
        </div>
      )
    // The height is stored as a number although the input deals in strings. A block without one
    // shows 24, but that is written only once the field is edited.
    case 'spacer':
      return (
        <Input
          aria-label="Height in pixels"
          type="number"
          min={1}
          className="w-28"
          value={String(content.height ?? 24)}
          onValueChange={(height) => change('height')(Number(height))}
        />
      )
    case 'columns': {
      // Without stored columns two empty ones are shown, and the first edit writes both: typing
      // "Hi" into the second turns an empty list into ['', 'Hi'].
      const columns = readList(content.columns).map((column) => readText(column, ''))
      return (
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
          {(columns.length ? columns : ['', '']).map((column, place, all) => (
            <Textarea
              // biome-ignore lint/suspicious/noArrayIndexKey: columns have only their place.
              key={place}
              aria-label={`Column ${place + 1}`}
              value={column}
              onChange={({ target }) =>
                change('columns')(all.map((each, i) => (i === place ? target.value : each)))
              }
            />
          ))}
        </div>
      )
    }
    case 'social': {
      // The links are an object inside the content, so an edit has to spread them as well;
      // change('links') alone would replace all the other profiles.
      const links = readObject(content.links)
      return (
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
          {socialProfiles.map(({ key, label }) => (
            <Field key={key} label={label}>
              <Input
                value={readText(links[key], '')}
                onValueChange={(url) => change('links')({ ...links, [key]: url })}
                placeholder="https://"
              />
            </Field>
          ))}
        </div>
      )
    }
    case 'html':
      return (
        <Textarea
          aria-label="HTML"
          rows={5}
          className="font-mono text-xs"
          value={text('html')}
          onChange={({ target }) => change('html')(target.value)}
        />
      )
    case 'dynamic':
      // Gets onChange itself instead of change(…), because a choice sets two keys at once and
      // replaces the whole content.
      return <RuleChoice workspaceId={workspaceId} value={text('rule_id')} onChange={onChange} />
    // A block of an unknown type has no inputs, but its content stays as it is.
    default:
      return null
  }
}

interface RuleChoiceProps {
  workspaceId: string
  value: string
  onChange: (content: JsonObject) => void
}

function RuleChoice({ workspaceId, value, onChange }: RuleChoiceProps) {
  const { rows } = dynamicRules.useList(workspaceId)
  return (
    <Select
      aria-label="Dynamic text"
      placeholder="Choose a rule of the content library"
      value={value || null}
      onValueChange={(id) => {
        const rule = rows.find((each) => each.id === id)
        // Stores the default text of the rule beside its id, as a copy taken at the moment of
        // choosing. Changing the rule later does not change the text in this block through this
        // code.
        onChange({ rule_id: id, text: readText(readObject(rule?.default_content).text, '') })
      }}
      options={rows.map(({ id, name }) => ({ value: id, label: name }))}
    />
  )
}
