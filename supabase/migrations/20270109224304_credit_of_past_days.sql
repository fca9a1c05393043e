-- A credit, too, is told as it was on a past day: what had been used of it until somebody took that back.
alter table public.ledgra_settled_before add credit_note_id uuid, add retainer_id uuid, drop constraint ledgra_settled_before_check1,
  add constraint names_what_was_settled check (num_nonnulls(invoice_id, bill_id) <= 1
    and num_nonnulls(invoice_id, bill_id, credit_note_id, retainer_id) > 0);
select app.link_finance('public.ledgra_settled_before', '{"credit_note_id": "ledgra_credit_notes", "retainer_id": "ledgra_retainers"}');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.credit_on(p_contact_id uuid, p_currency text, p_day date) returns numeric
language sql stable security definer set search_path = '' as $$
  with credits as (
    select id, total, status, journal_entry_id, currency, issue_date from public.ledgra_credit_notes where contact_id = p_contact_id
    union all
    select id, amount, status, journal_entry_id, currency, issue_date from public.ledgra_retainers where contact_id = p_contact_id
  )
  select coalesce(sum(total
    - (select coalesce(sum(amount), 0) from public.ledgra_credit_uses where (credit_note_id = c.id or retainer_id = c.id) and date <= p_day)
    - (select coalesce(sum(amount), 0) from public.ledgra_settled_before
      where (credit_note_id = c.id or retainer_id = c.id) and date <= p_day and taken_back_on > p_day)), 0)
  from credits c
  where currency = p_currency and issue_date <= p_day and status <> 'draft' and (status <> 'void' or app.voided_on(journal_entry_id) > p_day)
$$;

create or replace function app.statement_activity(s public.ledgra_customer_statements) returns jsonb
language sql stable security definer set search_path = '' as $$
  select to_jsonb(p) || jsonb_build_object(
    -- What the customer could still set off at its end, and isn't part of what their invoices come to.
    'credit', app.credit_on(s.contact_id, s.currency, s.period_end),
    'moves', (select coalesce(jsonb_agg(to_jsonb(m) order by date, sort, number collate "C"), '[]') from app.customer_moves(s.contact_id) m
      where m.currency = s.currency and m.date between s.period_start and s.period_end))
  from app.parties_of(s.company_id, s.contact_id) p
$$;

create or replace function app.remember_settled(p_day date, p_what text, p_settled jsonb) returns void
language sql security definer set search_path = '' as $$
  insert into public.ledgra_settled_before (company_id, invoice_id, bill_id, credit_note_id, retainer_id, what, amount, date, taken_back_on)
  select s.company_id, s.invoice_id, s.bill_id, s.credit_note_id, s.retainer_id, p_what, s.amount, s.date, p_day
  from (select company_id, invoice_id, bill_id, credit_note_id, retainer_id, amount, coalesce(payment_date, date) as date from jsonb_to_record(p_settled)
    x (company_id uuid, invoice_id uuid, bill_id uuid, credit_note_id uuid, retainer_id uuid, amount numeric, payment_date date, date date)) s
  where s.date < p_day and num_nonnulls(s.invoice_id, s.bill_id, s.credit_note_id, s.retainer_id) > 0
$$;
set check_function_bodies = on;
-- End of the functions.
