import { ChevronDown, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuChoice, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { PersonaDialog } from './PersonaDialog.tsx'
import type { AiPersona, usePersonas } from './usePersonas.ts'

interface PersonaMenuProps {
  list: ReturnType<typeof usePersonas>
  persona: AiPersona | undefined
  onChoose: (id: string | null) => void
}

const usual = 'usual'

/** As whom the assistant answers. */
export function PersonaMenu({ list, persona, onChoose }: PersonaMenuProps) {
  const [edited, setEdited] = useState<{ persona?: AiPersona }>()
  const labelOf = ({ icon, name }: AiPersona) => [icon, name].filter(Boolean).join(' ')
  return (
    <>
      <DropdownMenu
        side="top"
        trigger={
          <Button
            variant="ghost"
            size="sm"
            aria-label="Persona"
            className="min-w-0 shrink text-muted-foreground"
          >
            <span className="truncate">{persona ? labelOf(persona) : 'Persona'}</span>
            <ChevronDown aria-hidden className="size-3.5" />
          </Button>
        }
      >
        <MenuChoice
          value={persona?.id ?? usual}
          onValueChange={(id) => onChoose(id === usual ? null : id)}
          options={[
            { value: usual, label: 'Jotwell AI' },
            ...list.personas.map((entry) => ({ value: entry.id, label: labelOf(entry) })),
          ]}
        />
        {list.error && <p className="px-2 py-1 text-destructive text-xs">{list.error}</p>}
        <MenuSeparator />
        {persona && persona.userId === list.myUserId && (
          <MenuItem icon={Pencil} onClick={() => setEdited({ persona })}>
            Edit {persona.name}…
          </MenuItem>
        )}
        <MenuItem icon={Plus} onClick={() => setEdited({})}>
          New persona…
        </MenuItem>
      </DropdownMenu>
      {edited && (
        <PersonaDialog
          persona={edited.persona}
          create={list.create}
          update={list.update}
          remove={list.remove}
          onSaved={() => setEdited(undefined)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
