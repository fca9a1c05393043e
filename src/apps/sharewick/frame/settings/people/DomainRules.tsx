import { X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { type AccessConfig, normalizeDomain, type RuleRole, ruleLevels } from '../access.ts'
import { LevelSelect } from './LevelSelect.tsx'

type Rules = AccessConfig['domainRules']

interface DomainRulesProps {
  rules: Rules
  /** Without it the rules are only shown. */
  onChange?: (rules: Rules) => void
}

/** Levels for everyone with an address of a domain, such as an audit firm's. */
export function DomainRules({ rules, onChange }: DomainRulesProps) {
  const [typed, setTyped] = useState('')
  const [role, setRole] = useState<RuleRole>('auditor')

  const add = () => {
    const domain = normalizeDomain(typed.replace(/^@/, ''))
    if (!domain?.includes('.')) return { domain: 'Enter a domain such as example.com.' }
    if (rules.some((rule) => rule.domain === domain))
      return { domain: 'There is a rule for this domain.' }
    onChange?.([...rules, { domain, role }])
    setTyped('')
  }

  return (
    <div className="flex flex-col gap-2">
      {rules.map((rule) => (
        <div key={rule.domain} className="flex items-center gap-2">
          <span className="min-w-0 flex-1 truncate">@{rule.domain}</span>
          <LevelSelect<RuleRole>
            label={`Access level for @${rule.domain}`}
            levels={ruleLevels}
            value={rule.role}
            onChange={
              onChange &&
              ((next) =>
                next &&
                onChange(rules.map((each) => (each === rule ? { ...each, role: next } : each))))
            }
          />
          {onChange && (
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove the rule for @${rule.domain}`}
              onClick={() => onChange(rules.filter((each) => each !== rule))}
            />
          )}
        </div>
      ))}
      {onChange && (
        <Form aria-label="Add a domain rule" onSubmit={add}>
          <div className="flex items-start gap-2">
            <Field
              label={<span className="sr-only">Domain</span>}
              name="domain"
              className="flex-1 gap-0"
            >
              <Input placeholder="audit-firm.com" value={typed} onValueChange={setTyped} />
            </Field>
            <LevelSelect
              label="Access level of the new rule"
              levels={ruleLevels}
              value={role}
              onChange={(next) => next && setRole(next)}
              className="h-8 w-36 text-sm"
            />
            <Button type="submit" variant="outline">
              Add rule
            </Button>
          </div>
        </Form>
      )}
    </div>
  )
}
