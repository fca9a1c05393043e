import { X } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useInvestorPortalSettings } from '../../records/investorPortal.ts'
import { validateWhitelistDomain } from './validateWhitelistDomain.ts'

/** The firms whose people may join without an invitation of their own. */
export function AllowedDomains({ companyId, isAdmin }: { companyId: string; isAdmin: boolean }) {
  const { portal, query, upsertPortal } = useInvestorPortalSettings(companyId)
  const [typed, setTyped] = useState('')
  const domains = portal?.allowed_domains ?? []
  const save = (allowed_domains: string[]) =>
    upsertPortal({ company_id: companyId, allowed_domains })

  const add = async () => {
    const result = validateWhitelistDomain(typed)
    if ('error' in result) return { domain: result.error }
    if (domains.includes(result.domain)) return { domain: 'This domain is listed already' }
    await save([...domains, result.domain])
    setTyped('')
  }

  return (
    <Section title="Whole firms">
      <Card className="flex flex-col gap-3">
        <p className="text-muted-foreground">
          Anyone who has confirmed an address of these domains by mail finds an invitation to the
          cap table in their account.
        </p>
        <QueryView query={query} failure="The domains could not be loaded.">
          {() => (
            <>
              {domains.length > 0 && (
                <ul>
                  {domains.map((domain) => (
                    <li key={domain} className="flex min-h-8 items-center gap-2">
                      <span className="min-w-0 flex-1 truncate font-medium">{domain}</span>
                      {isAdmin && (
                        <IconButton
                          icon={X}
                          size="icon-sm"
                          label={`Remove ${domain}`}
                          onClick={() => save(domains.filter((other) => other !== domain))}
                        />
                      )}
                    </li>
                  ))}
                </ul>
              )}
              {isAdmin && (
                <Form aria-label="Allow a domain" onSubmit={add}>
                  <div className="flex items-start gap-2">
                    <Field
                      label={<span className="sr-only">Domain</span>}
                      name="domain"
                      className="flex-1 gap-0"
                    >
                      <Input placeholder="fund.com" value={typed} onValueChange={setTyped} />
                    </Field>
                    <Button type="submit" variant="outline">
                      Allow
                    </Button>
                  </div>
                </Form>
              )}
              {!isAdmin && domains.length === 0 && <p>No domain is allowed.</p>}
            </>
          )}
        </QueryView>
      </Card>
    </Section>
  )
}
