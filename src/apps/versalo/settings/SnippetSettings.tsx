/*
 * Lists the snippets with a field for each code and each text, and below them a form that adds
 * another. The rows hold no state of their own: an edit goes to useSnippets under the snippet's id
 * with each change of the field, and the new values come back from there. Only the snippet being
 * added waits in local state until it is submitted.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useSnippets } from '../editor/snippets.ts'

/** Short codes, and the texts that they become. */
export default function SnippetSettings() {
  const { snippets, addSnippet, removeSnippet, updateSnippet } = useSnippets()
  // Both fields share one object, so a change to one has to spread the other along, or the text
  // would be lost while the code is typed.
  const [next, setNext] = useState({ shortcode: '', text: '' })
  return (
    <SettingList>
      {snippets.map(({ id, shortcode, text, description }) => (
        <div key={id} className="flex items-center gap-2 py-2">
          <Input
            aria-label="Short code"
            className="w-28 font-mono"
            value={shortcode}
            onValueChange={(value) => updateSnippet(id, { shortcode: value })}
          />
          <Input
            aria-label={`Text for ${shortcode}`}
            className="flex-1"
            placeholder={description}
            value={text}
            onValueChange={(value) => updateSnippet(id, { text: value })}
          />
          <IconButton
            icon={Trash2}
            label={`Delete ${shortcode}`}
            onClick={() => removeSnippet(id)}
          />
        </div>
      ))}
      <form
        className="flex items-center gap-2 py-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // A code of nothing but spaces counts as empty, by the same test that disables the
          // button.
          if (!next.shortcode.trim()) return
          // Spaces around the code are cut while the text stays as typed: ' ;ty ' is added as
          // ';ty'.
          addSnippet(next.shortcode.trim(), next.text, '')
          setNext({ shortcode: '', text: '' })
        }}
      >
        <Input
          aria-label="New short code"
          className="w-28 font-mono"
          placeholder=";ty"
          value={next.shortcode}
          onValueChange={(shortcode) => setNext({ ...next, shortcode })}
        />
        <Input
          aria-label="Its text"
          className="flex-1"
          placeholder="Thank you very much"
          value={next.text}
          onValueChange={(text) => setNext({ ...next, text })}
        />
        <Button type="submit" disabled={!next.shortcode.trim()}>
          <Plus aria-hidden /> Add
        </Button>
      </form>
    </SettingList>
  )
}
