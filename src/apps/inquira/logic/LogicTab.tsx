import { Plus, Route, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { optionsOf, readQuestions } from '#lib/forms/form.ts'
import { answerable, type LogicRule, otherWord, readRules, whyIdle } from '#lib/forms/logic.ts'
import { questionName } from '../builder/QuestionList.tsx'
import type { FormTabProps } from '../form/allTabs.ts'
import { CompactSelect } from './CompactSelect.tsx'
import { LogicConditionRow } from './LogicConditionRow.tsx'

/** Which questions are passed over, and when. */
export default function LogicTab({ form, update }: FormTabProps) {
  const questions = useMemo(() => readQuestions(form.questions), [form.questions])
  const rules = useMemo(() => readRules(form.logic_rules), [form.logic_rules])
  const named = questions.map((question, place) => ({
    id: question.id,
    type: question.type,
    title: questionName(question, place),
    choices: [
      ...(question.type === 'yes_no' ? ['Yes', 'No'] : optionsOf(question)),
      ...(question.type === 'multiple_choice' && question.validation?.showOther ? [otherWord] : []),
    ],
  }))
  const asked = new Set(answerable(questions).map(({ id }) => id))
  const conditional = named.filter(({ id }) => asked.has(id))
  const write = (next: readonly LogicRule[]) => update?.({ logic_rules: { rules: next } as never })
  const newCondition = () => ({
    questionId: conditional[0]?.id ?? '',
    operator: 'equals',
    value: '',
  })
  const add = () =>
    write([
      ...rules,
      {
        id: crypto.randomUUID(),
        matchType: 'all',
        action: 'skip',
        targetId: named.at(-1)?.id ?? '',
        conditions: [newCondition()],
      },
    ])

  if (rules.length === 0) {
    return (
      <EmptyState
        icon={Route}
        title="Everybody gets every question"
        description={
          conditional.length > 0
            ? 'A rule skips one, or leads on to a later one, depending on what was answered before.'
            : 'Rules go by answers. Add a question first.'
        }
        actionLabel={update && conditional.length > 0 ? 'Add a rule' : undefined}
        onAction={add}
        isSecondOffer
      />
    )
  }
  return (
    <Section
      title="Rules"
      description="What people are led past is neither asked for nor stored."
      actions={
        update && (
          <Button variant="outline" size="sm" onClick={add}>
            <Plus aria-hidden /> Add a rule
          </Button>
        )
      }
      className="mx-auto max-w-3xl"
    >
      {rules.map((rule) => {
        const change = (values: Partial<LogicRule>) =>
          write(rules.map((each) => (each.id === rule.id ? { ...each, ...values } : each)))
        const placeOf = (id: string) => named.findIndex((question) => question.id === id)
        const last = Math.max(...rule.conditions.map(({ questionId }) => placeOf(questionId)))
        const idle = whyIdle(rule, questions)
        return (
          <Card key={rule.id}>
            <fieldset disabled={!update}>
              {rule.conditions.map((condition, i) => (
                <LogicConditionRow
                  // biome-ignore lint/suspicious/noArrayIndexKey: conditions have no ids.
                  key={i}
                  condition={condition}
                  questions={conditional}
                  showLogicJoin={i > 0}
                  matchType={rule.matchType}
                  onUpdate={(next) => change({ conditions: rule.conditions.with(i, next) })}
                  onRemove={() =>
                    rule.conditions.length > 1
                      ? change({ conditions: rule.conditions.toSpliced(i, 1) })
                      : write(rules.filter(({ id }) => id !== rule.id))
                  }
                />
              ))}
              <div className="mt-3 flex flex-wrap items-center gap-1.5 border-t pt-3">
                <span className="font-medium text-xs">THEN</span>
                <CompactSelect
                  label="What happens"
                  value={rule.action}
                  options={[
                    { value: 'skip', label: 'skip' },
                    { value: 'jump', label: 'go on to' },
                  ]}
                  onChange={(action) => change({ action: action as LogicRule['action'] })}
                />
                <CompactSelect
                  label="Question"
                  value={placeOf(rule.targetId) < 0 ? '' : rule.targetId}
                  placeholder="Choose a question"
                  options={named
                    .filter(({ id }) => placeOf(id) > last || id === rule.targetId)
                    .map(({ id, title }) => ({ value: id, label: title }))}
                  onChange={(targetId) => change({ targetId })}
                  className="max-w-72 flex-[1_1_8rem]"
                />
                <div className="ml-auto flex items-center gap-1">
                  {rule.conditions.length > 1 && (
                    <CompactSelect
                      label="How many conditions must hold"
                      value={rule.matchType}
                      options={[
                        { value: 'all', label: 'if all hold' },
                        { value: 'any', label: 'if any holds' },
                      ]}
                      onChange={(matchType) =>
                        change({ matchType: matchType as LogicRule['matchType'] })
                      }
                    />
                  )}
                  <Button
                    variant="ghost"
                    size="sm"
                    onClick={() => change({ conditions: [...rule.conditions, newCondition()] })}
                  >
                    <Plus aria-hidden /> Condition
                  </Button>
                  <IconButton
                    icon={Trash2}
                    size="icon-sm"
                    label="Delete rule"
                    onClick={() => write(rules.filter(({ id }) => id !== rule.id))}
                  />
                </div>
              </div>
            </fieldset>
            {idle && (
              <Notice tone="warning" className="mt-3">
                {idle === 'gone'
                  ? 'This rule does nothing: a question that it names is gone.'
                  : 'This rule does nothing: it can only lead to a question that comes later.'}
              </Notice>
            )}
          </Card>
        )
      })}
    </Section>
  )
}
