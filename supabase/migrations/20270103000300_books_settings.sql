-- What the settings of a company promise, and the day on which balances in other currencies are worked out.

-- ---------------------------------------------------------------- open balances on a day

-- A month is closed in the next one, when some of it is paid already: what was open on its last day counts.
create or replace function app.foreign_balances(p_company_id uuid, p_from date, p_to date)
returns table (kind text, account_id uuid, contact_id uuid, currency text, amount numeric, booked numeric)
language sql stable security definer set search_path = '' as $$
  with company as (select id, base_currency from public.ledgra_companies where id = p_company_id),
  documents as (
    select 'invoice' as kind, 1 as sign, i.contact_id, i.currency, i.exchange_rate, to_jsonb(i) as document, i.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_invoice_payments p where p.invoice_id = i.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.invoice_id = i.id and u.date > p_to) as open
    from company c join public.ledgra_invoices i on i.company_id = c.id
    where i.currency <> c.base_currency and i.issue_date between p_from and p_to and i.status not in ('draft', 'cancelled', 'void')
    union all
    select 'bill', -1, b.contact_id, b.currency, b.exchange_rate, to_jsonb(b), b.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_bill_payments p where p.bill_id = b.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.bill_id = b.id and u.date > p_to)
    from company c join public.ledgra_bills b on b.company_id = c.id
    where b.currency <> c.base_currency and b.issue_date between p_from and p_to and b.status not in ('draft', 'void')
  )
  select d.kind || 's', coalesce(app.control_account(d.kind, d.document),
      app.posting_account(p_company_id, case d.kind when 'invoice' then 'receivables' else 'payables' end)),
    d.contact_id, d.currency, d.sign * d.open, d.sign * d.open / coalesce(d.exchange_rate, 1)
  from documents d where d.open > 0
  union all
  select 'bank', a.account_id, null, a.currency, sum(l.debit - l.credit), sum(l.base_debit - l.base_credit)
  from company c
  join (select distinct company_id, b.account_id, b.currency from public.ledgra_bank_accounts b) a on a.company_id = c.id
  join public.ledgra_journal_lines l on l.account_id = a.account_id
  join public.ledgra_journal_entries e on e.id = l.journal_entry_id and e.is_posted and e.date <= p_to and e.currency = a.currency
  where a.currency <> c.base_currency
  group by a.account_id, a.currency
$$;

-- ---------------------------------------------------------------- dimensions

do $$
declare v_table text;
begin
  foreach v_table in array array['ledgra_invoices', 'ledgra_bills'] loop
    execute format('alter table public.%I add column class_id uuid, add column cost_center_id uuid,
      add column location_id uuid, add column project_id uuid', v_table);
    perform app.link_finance(('public.' || v_table)::regclass, '{"class_id": "ledgra_classes",
      "cost_center_id": "ledgra_cost_centers", "location_id": "ledgra_locations", "project_id": "ledgra_projects"}');
  end loop;
end $$;

-- What a document is tagged with counts for what it earns or costs, unless a line says otherwise; a credit
-- note follows its invoice. People tag what the accounting policy asks for. What posts by itself can't be asked.
create function app.follow_dimensions() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_tags jsonb;
  v_missing record;
begin
  case new.source_type
    when 'manual' then null;
    when 'invoice' then select to_jsonb(i) into v_tags from public.ledgra_invoices i where id = new.source_id;
    when 'bill' then select to_jsonb(b) into v_tags from public.ledgra_bills b where id = new.source_id;
    else
      select to_jsonb(i) into v_tags from public.ledgra_credit_notes n join public.ledgra_invoices i on i.id = n.invoice_id
      where n.id = new.source_id;
  end case;
  if num_nonnulls(v_tags ->> 'class_id', v_tags ->> 'cost_center_id', v_tags ->> 'location_id', v_tags ->> 'project_id') > 0 then
    update public.ledgra_journal_lines l set
      class_id = coalesce(l.class_id, (v_tags ->> 'class_id')::uuid),
      cost_center_id = coalesce(l.cost_center_id, (v_tags ->> 'cost_center_id')::uuid),
      location_id = coalesce(l.location_id, (v_tags ->> 'location_id')::uuid),
      project_id = coalesce(l.project_id, (v_tags ->> 'project_id')::uuid)
    from public.ledgra_accounts a
    where l.journal_entry_id = new.id and a.id = l.account_id and a.account_type in ('revenue', 'expense');
  end if;
  if auth.uid() is null or new.source_type = 'credit_note' then return new; end if;

  select l.position, d.label into v_missing
  from public.ledgra_companies c
  cross join jsonb_to_recordset(app.list(c.settings #> '{accounting_policy,dimensions}'))
    d (key text, label text, enabled boolean, required_on jsonb)
  join public.ledgra_journal_lines l on l.journal_entry_id = new.id
  join public.ledgra_accounts a on a.id = l.account_id and a.account_type in ('revenue', 'expense')
  where c.id = new.company_id and d.enabled and d.required_on ? case new.source_type when 'manual' then 'journal' else new.source_type end
    and to_jsonb(l) -> (d.key || '_id') = 'null'
    -- Not of the cent that a conversion leaves over.
    and l.debit + l.credit > 0
  order by l.position limit 1;
  if v_missing.label is not null then
    raise exception '%', case new.source_type
      when 'manual' then format('Line %s: choose a %s.', v_missing.position, v_missing.label)
      else format('Choose a %s for this %s.', v_missing.label, new.source_type) end using errcode = '23514';
  end if;
  return new;
end $$;
-- Named to come before the guard that sums the lines.
create trigger follow_dimensions before update on public.ledgra_journal_entries for each row
  when (new.is_posted and not old.is_posted and new.source_type in ('manual', 'invoice', 'bill', 'credit_note'))
  execute function app.follow_dimensions();
