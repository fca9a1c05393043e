import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { plural } from '#lib/text.ts'
import { type ClassType, classTypeOptions } from '../../classes/classWords.ts'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { lacksPrice, type RosterClass } from './newClasses.ts'

interface NewClassTermsProps {
  classes: readonly RosterClass[]
  onChange: (shareClass: RosterClass) => void
}

/** What a list doesn't say of the classes that it names: who is paid first, and how much. */
export function NewClassTerms({ classes, onChange }: NewClassTermsProps) {
  return (
    <Notice title={plural(classes.length, 'new share class', 'new share classes')}>
      <p>
        The list names what the company doesn’t have. In a sale, preferred shares get back what was
        paid for them before common shares get anything.
      </p>
      <ul className="mt-2 flex flex-col gap-2">
        {classes.map((each) => (
          <li key={each.id} className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate font-medium">{each.name}</span>
            <Select
              size="sm"
              className="w-36"
              aria-label={`Type of ${each.name}`}
              options={classTypeOptions}
              value={each.class_type as ClassType}
              onValueChange={(class_type) => onChange({ ...each, class_type })}
            />
            {each.class_type === 'preferred' ? (
              <MoneyInput
                perShare
                className="w-36"
                placeholder="Issue price"
                aria-label={`Issue price of ${each.name}`}
                aria-invalid={lacksPrice(each)}
                value={each.price ?? ''}
                onChange={(price) => onChange({ ...each, price })}
              />
            ) : (
              <span className="w-36" />
            )}
          </li>
        ))}
      </ul>
    </Notice>
  )
}
