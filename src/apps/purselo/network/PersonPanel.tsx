/*
 * Shows one person next to the view, with ways to reach them, facts and the activities logged with
 * them. The person comes in as a prop, and everything around them is looked up in the shared state
 * by id. Warmth can be changed on the spot, while other edits go through the dialog; a second
 * record of the same person can be shown or joined. The graph is the only thing kept in local
 * state.
 */
import { CalendarPlus, Mail, Network } from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { ActivityTimeline } from '../activities/ActivityTimeline.tsx'
import { useDesk } from '../frame/desk.ts'
import { Facts } from '../parts/Facts.tsx'
import { RecordPane } from '../parts/RecordPane.tsx'
import { TwinNotice } from '../parts/TwinNotice.tsx'
import { labelled, warmths } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundContact } from '../records/records.ts'
import { isSamePerson, personKeyOf } from '../records/sameRecord.ts'
import { joinPeople } from './joinTwins.ts'

/**
 * Loaded only when somebody asks for the graph, so opening the panel doesn't fetch its code.
 */
const RelationshipGraphView = lazyView(() => import('./RelationshipGraphView.tsx'))

/** Somebody beside the view: how to reach them, how close they are, and what happened. */
export function PersonPanel({ person }: { person: FundContact }) {
  const state = useDealFlowState()
  const { canEdit, people, activities, companyOf, open, changePerson, removePerson } = state
  const { ask } = useDesk()
  const { date } = useNotation()
  const [isGraph, setGraph] = useState(false)
  const { id, name, email, phone, title, companyId, companyName } = person
  // Three conditions have to hold: another id, the same key, and `isSamePerson`. Without the
  // first, the person would match their own record; without the last, two different people with
  // the same name would be offered for joining. Only the first match is shown.
  const twin = useMemo(() => {
    const key = personKeyOf(person)
    return people.find(
      (one) => one.id !== person.id && personKeyOf(one) === key && isSamePerson(one, person),
    )
  }, [people, person])
  // Only activities that name this person directly count. Those logged merely with their company
  // or a deal stay in the panels of these.
  const own = activities.filter(({ personId }) => personId === id)
  // The subtitle joins title and company and leaves out what is missing: "CEO" and "Acme" give
  // "CEO, Acme", a company alone gives "Acme", and with neither the role stands in. The company
  // fact is a button only if `companyOf` finds the record; otherwise the name noted on the person
  // is shown as plain text, so that no click leads nowhere. The warmth field writes at once
  // through `changePerson` and is disabled for those who may not edit.
  return (
    <RecordPane
      title={name}
      subtitle={[title, companyName].filter(Boolean).join(', ') || person.roleType}
      onEdit={() => ask({ kind: 'person', id })}
      onDelete={() => {
        // Closing comes before removing, so the panel doesn't stay open on a person who is being
        // taken out of the list.
        open(undefined)
        removePerson(id)
      }}
      actions={
        <Button size="sm" onClick={() => ask({ kind: 'activity', personId: id })}>
          <CalendarPlus aria-hidden /> Log
        </Button>
      }
      links={
        <>
          {email && (
            <Button size="sm" variant="outline" render={<a href={`mailto:${email}`} />}>
              <Mail aria-hidden /> Write
            </Button>
          )}
          <Button size="sm" variant="outline" onClick={() => setGraph(true)}>
            <Network aria-hidden /> Around them
          </Button>
        </>
      }
    >
      {twin && (
        <TwinNotice
          name={twin.name}
          onShow={() => open({ kind: 'person', id: twin.id })}
          onJoin={() => joinPeople(state, id, twin.id)}
        />
      )}
      <Field label="Warmth" disabled={!canEdit}>
        <Select
          value={person.warmth}
          disabled={!canEdit}
          onValueChange={(warmth) => changePerson(id, { warmth })}
          options={labelled(warmths).map(({ value, label }) => ({ value, label }))}
        />
      </Field>
      <Facts
        facts={[
          [
            'Company',
            companyId && companyOf(companyId) ? (
              <button
                key="company"
                type="button"
                className="text-left underline underline-offset-2"
                onClick={() => open({ kind: 'company', id: companyId })}
              >
                {companyName}
              </button>
            ) : (
              companyName
            ),
          ],
          ['Role', person.roleType],
          ['Relationship', `${person.relationshipScore} of 100`],
          ['Last contact', person.lastContacted ? date(person.lastContacted) : 'Never contacted'],
          ['E-mail', email],
          ['Phone', phone],
          ['Tags', person.tags.join(', ')],
        ]}
      />
      {person.notes && <p className="whitespace-pre-wrap">{person.notes}</p>}
      <section>
        <h3 className="font-medium">Activities</h3>
        <ActivityTimeline activities={own} />
      </section>
      {isGraph && (
        <Suspense>
          <RelationshipGraphView around={id} onClose={() => setGraph(false)} />
        </Suspense>
      )}
    </RecordPane>
  )
}
