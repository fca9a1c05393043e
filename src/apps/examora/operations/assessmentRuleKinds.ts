/*
 * Describes to the general rules feature what a rule in this app can react to, compare and do. It
 * holds data and no behaviour: the caller passes in the workspace's assessments and letters, and
 * they become the choices in the settings. The keys of events, fields, actions and settings are
 * the words that rules are stored with and that `app.examora_act` has to understand, so they must
 * change on both sides together.
 */
import {
  Bell,
  CircleCheck,
  CirclePlay,
  ClipboardCheck,
  Clock,
  Eye,
  Mail,
  Send,
  Tag,
} from 'lucide-react'
import type { RuleKinds } from '#core/rules/ruleKinds.ts'

interface Named {
  id: string
  title: string
}
/**
 * `key` is what a rule stores, `name` is what people pick from.
 */
interface Letter {
  key: string
  name: string
}

/**
 * Builds a step for the samples. The action's name doubles as the step's id, so a sample that used
 * one action twice would have two steps with the same id. The settings are copied, which keeps the
 * step apart from the object passed in.
 */
const act = (action: string, settings: object) => ({
  kind: 'act' as const,
  id: action,
  action,
  settings: { ...settings },
})

/** What rules can wait for and do. `app.examora_act` does it. */
export const assessmentRules = (
  assessments: readonly Named[],
  letters: readonly Letter[],
): RuleKinds => {
  // A rule stores the id, so renaming an assessment changes the label and leaves the rule as it
  // is.
  const choices = assessments.map(({ id, title }) => ({ value: id, label: title }))
  // The setting that ties an event to one assessment. Four events share this array; "started" and
  // "submitted" are offered without it.
  const only = [{ key: 'assessment_id', label: 'Assessment', kind: 'choice' as const, choices }]
  // Texts such as {{candidate}} are plain strings here and are passed on unfilled. Samples name
  // events, fields and actions by their keys, so renaming a key above means renaming it in the
  // samples as well. The first one compares the score with '80', a string even though the field is
  // a number.
  return {
    app: 'examora',
    noun: 'candidate',
    events: {
      invited: { label: 'Candidate invited', icon: Send, settings: only },
      started: { label: 'Assessment started', icon: CirclePlay },
      submitted: { label: 'Submission received', icon: CircleCheck },
      completed: { label: 'Result complete', icon: ClipboardCheck, settings: only },
      reviewed: { label: 'Result reviewed', icon: Eye, settings: only },
      expiring: { label: 'Invitation expiring', icon: Clock, settings: only },
    },
    fields: [
      { value: 'score', label: 'Score', type: 'number' },
      { value: 'candidate_name', label: 'Candidate', type: 'text' },
      { value: 'assessment_title', label: 'Assessment', type: 'text' },
    ],
    actions: {
      tell_team: {
        label: 'Tell the team',
        icon: Bell,
        settings: [
          {
            key: 'message',
            label: 'Message',
            kind: 'long',
            placeholder: '{{candidate}} reached {{score}}% in {{assessment}}',
          },
        ],
      },
      tag_candidate: {
        label: 'Tag the candidate',
        icon: Tag,
        settings: [{ key: 'tag', label: 'Tag' }],
      },
      write_letter: {
        label: 'Write to the candidate',
        icon: Mail,
        settings: [
          {
            key: 'letter',
            label: 'Letter',
            kind: 'choice',
            // To turn somebody down is for people.
            choices: letters
              .filter(({ key }) => key !== 'rejection' && key !== 'offer')
              .map(({ key, name }) => ({ value: key, label: name })),
          },
        ],
      },
      invite: {
        label: 'Invite to another assessment',
        icon: Send,
        settings: [{ key: 'assessment', label: 'Assessment', kind: 'choice', choices }],
      },
    },
    samples: [
      {
        name: 'Tell the team of strong results',
        event: 'completed',
        filter: {
          logic: 'and',
          conditions: [{ field: 'score', operator: 'greater_than', value: '80' }],
        },
        steps: [
          act('tell_team', { message: '{{candidate}} reached {{score}}% in {{assessment}}' }),
        ],
      },
      {
        name: 'Thank everybody who took part',
        event: 'submitted',
        steps: [act('write_letter', { letter: 'thank_you' })],
      },
    ],
  }
}
