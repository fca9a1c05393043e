/*
 * Edits the settings of a subject test without any state of its own: each control merges its one
 * field into the test it was given and hands the whole object to onChange, so a change shows only
 * once the caller passes the result back in. The controls below the switch exist only while the
 * test is on. Switching it off changes is_on alone and keeps the lines and settings for later.
 * Line A is the campaign's own subject, merely displayed here; the test's own lines start at B.
 */
import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { mostSubjects, type SubjectTest } from '#lib/marketing/subjectTest.ts'

/**
 * The select works with strings, so the numbers become text here and go back through Number when
 * one is chosen. A stored percentage has to be in this list to find its option.
 */
const samples = [10, 20, 30, 50, 100].map((part) => ({
  value: String(part),
  label: `${part}% of the readers`,
}))
/**
 * The same round trip through text as for the samples: 24 becomes "24" for the select and is
 * stored as the number 24 again.
 */
const waits = [1, 2, 4, 8, 24, 48].map((hours) => ({
  value: String(hours),
  label: hours === 1 ? '1 hour' : `${hours} hours`,
}))
const criteria = [
  { value: 'open_rate', label: 'More opens' },
  { value: 'click_rate', label: 'More clicks' },
]

interface TestPanelProps {
  subject: string
  test: SubjectTest
  onChange: (test: SubjectTest) => void
}

/** Tries further subject lines on a part of the readers; everybody else gets the better one. */
export function TestPanel({ subject, test, onChange }: TestPanelProps) {
  // Spreads the given test first and the new fields last, so the fields that a control doesn't
  // mention survive its change.
  const change = (next: Partial<SubjectTest>) => onChange({ ...test, ...next })
  // An empty list is shown as one blank line, so that there is something to type into. The blank
  // isn't stored until a line is edited or added; adding one straight away stores two blanks.
  // Place 0 carries the letter B, and the letters reach to D, so mostSubjects must not exceed
  // three.
  const subjects = test.subjects.length ? test.subjects : ['']
  return (
    <Card className="flex flex-col gap-3">
      <div className="flex items-center justify-between gap-3">
        <div>
          <h2 className="font-medium">A/B test</h2>
          <p className="text-muted-foreground text-xs">
            A part of your readers gets one of several subject lines, everybody else the better one.
          </p>
        </div>
        <Switch
          aria-label="A/B test"
          checked={test.is_on}
          onCheckedChange={(is_on) => change({ is_on })}
        />
      </div>
      {test.is_on && (
        <>
          <p className="truncate text-muted-foreground">A: {subject || 'The subject above'}</p>
          {subjects.map((text, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place.
            <div key={place} className="flex items-center gap-2">
              <span className="text-muted-foreground">{'BCD'[place]}:</span>
              <Input
                aria-label={`Subject ${'BCD'[place]}`}
                value={text}
                placeholder="Another way to say it"
                onValueChange={(value) => change({ subjects: subjects.with(place, value) })}
              />
              {subjects.length > 1 && (
                <IconButton
                  icon={X}
                  label={`Remove subject ${'BCD'[place]}`}
                  variant="ghost"
                  size="icon-sm"
                  onClick={() => change({ subjects: subjects.toSpliced(place, 1) })}
                />
              )}
            </div>
          ))}
          {subjects.length < mostSubjects && (
            <Button
              variant="ghost"
              size="sm"
              className="w-fit"
              onClick={() => change({ subjects: [...subjects, ''] })}
            >
              <Plus aria-hidden /> Another line
            </Button>
          )}
          <div className="grid grid-cols-1 gap-3 sm:grid-cols-3">
            <Field label="Tried on">
              <Select
                value={String(test.sample_percent)}
                options={samples}
                onValueChange={(value) => change({ sample_percent: Number(value) })}
              />
            </Field>
            <Field label="Decided after">
              <Select
                value={String(test.hours)}
                options={waits}
                onValueChange={(value) => change({ hours: Number(value) })}
              />
            </Field>
            <Field label="Better is">
              <Select
                value={test.criteria}
                options={criteria}
                onValueChange={(value) => change({ criteria: value })}
              />
            </Field>
          </div>
        </>
      )}
    </Card>
  )
}
