/*
 * Lists the people found in Outlook who are missing here, and imports the ticked ones by id. The
 * ticks are local state and start empty, so nobody comes in without a choice. After the import
 * call has settled the screen goes back.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { SectionFrame } from '../cards.tsx'
import type { OutlookScreenProps } from './useOutlookSync.ts'

/** People of the address book who aren't here. Only those who are chosen come in. */
export function NewContactsScreen({ sync, onBack }: OutlookScreenProps) {
  // The label is the name, or the email where there is no name. The email moves to the description
  // only beside a name, so it isn't shown twice.
  const { new_contacts: people } = sync.contactsDiffData
  const [chosen, setChosen] = useState<readonly string[]>([])
  // The length check keeps "All" unticked for an empty list, where 0 === 0 would tick it. With 3
  // people, it is ticked at 3 chosen ids and not at 2.
  const isAll = people.length > 0 && chosen.length === people.length
  const add = async () => {
    // Copied because the state is a readonly array and importContacts takes a mutable one.
    await sync.importContacts([...chosen])
    onBack()
  }
  return (
    <SectionFrame
      title="New contacts"
      description="Your colleagues see whom you add. Friends and family stay where they are."
      onBack={onBack}
    >
      <Card className="p-0">
        <div className="border-b px-4 py-2.5">
          <Checkbox
            label="All"
            checked={isAll}
            onCheckedChange={(on) => setChosen(on ? people.map(({ id }) => id) : [])}
          />
        </div>
        <ul className="max-h-100 overflow-y-auto py-1">
          {people.map(({ id, name, email, company }) => (
            <li key={id} className="px-4 py-1.5">
              <Checkbox
                label={name || email}
                description={[name && email, company].filter(Boolean).join(' · ')}
                checked={chosen.includes(id)}
                onCheckedChange={(on) =>
                  setChosen(on ? [...chosen, id] : chosen.filter((each) => each !== id))
                }
              />
            </li>
          ))}
        </ul>
      </Card>
      <Button className="self-start" disabled={chosen.length === 0} onClick={add}>
        Add {chosen.length}
      </Button>
    </SectionFrame>
  )
}
