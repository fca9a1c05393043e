/*
 * Shows `TagManager` and `TagEditor` side by side on sample data held in memory. The manager's
 * callbacks replace the `tags` state, from which the editor takes its known names and colours, so
 * a tag saved on the left is offered on the right. Which tags the records carry is a separate
 * state that the editor alone changes.
 */
import { useState } from 'react'
import { TagEditor } from './TagEditor.tsx'
import { type ManagedTag, TagManager } from './TagManager.tsx'
import { unknownColor } from './tagColors.ts'

/**
 * The last sample has neither colour nor group: it appears under “Custom”, the last heading, with
 * the dot in `unknownColor`.
 */
const samples: ManagedTag[] = [
  { name: 'urgent', color: '#ef4444', group: 'priority', count: 3 },
  { name: 'north hall', color: '#14b8a6', group: 'custom', count: 12 },
  { name: 'typed on a contract', count: 1 },
]

/** Tags of an app's records: `changeTags` keeps them in a column of the records, the looks are the app's own. */
export default function Tags() {
  // Saving and removing find the former tag by object identity, so the manager has to hand back
  // the very objects held here. A new tag has no former one: nothing is filtered out, and it joins
  // the end with a count of 0.
  const [tags, setTags] = useState(samples)
  // One list of names per record, here two records. The counts in `samples` are fixed figures and
  // don't follow from these lists.
  const [tagged, setTagged] = useState([['urgent', 'north hall'], ['north hall']])
  return (
    <div className="grid max-w-5xl grid-cols-2 gap-10">
      <TagManager
        tags={{ data: tags, error: null, refetch: () => {} }}
        noun="contract"
        hint="Tags label contracts across folders."
        example="A tag may say “urgent” or name a team."
        groups={[
          { value: 'priority', label: 'Priority' },
          { value: 'custom', label: 'Custom' },
        ]}
        onSave={async (look, former) =>
          setTags([...tags.filter((tag) => tag !== former), { ...look, count: former?.count ?? 0 }])
        }
        onRemove={(gone) => setTags(tags.filter((tag) => tag !== gone))}
      />
      <TagEditor
        tagged={tagged}
        known={tags.map(({ name }) => name)}
        colorOf={(name) => tags.find((tag) => tag.name === name)?.color ?? unknownColor}
        onAdd={async (tag) => setTagged(tagged.map((own) => [...new Set([...own, tag])]))}
        onRemove={(tag) => setTagged(tagged.map((own) => own.filter((each) => each !== tag)))}
      />
    </div>
  )
}
