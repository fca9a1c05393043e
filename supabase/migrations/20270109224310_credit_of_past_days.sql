-- A credit, too, is told as it was on a past day: what had been used of it until somebody took that back.
alter table public.ledgra_settled_before add credit_note_id uuid, add retainer_id uuid, drop constraint ledgra_settled_before_check1,
  add constraint names_what_was_settled check (num_nonnulls(invoice_id, bill_id) <= 1
    and num_nonnulls(invoice_id, bill_id, credit_note_id, retainer_id) > 0);
select app.link_finance('public.ledgra_settled_before', '{"credit_note_id": "ledgra_credit_notes", "retainer_id": "ledgra_retainers"}');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_sub_customers(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with parents as materialized (
      select parent_contact_id as id, count(*) as subs from public.ledgra_contacts
      where company_id = p_company_id and parent_contact_id is not null group by 1
    ), invoices as (
      select coalesce(c.parent_contact_id, c.id) as parent_id, round(i.total / rate, n) as total, round(i.amount_paid / rate, n) as paid
      from public.ledgra_invoices i
      join public.ledgra_contacts c on c.id = i.contact_id
      cross join lateral (select coalesce(i.exchange_rate, 1) as rate) r
      cross join (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id) d
      where i.company_id = p_company_id and (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
    )
    select jsonb_build_object('parentCount', (select count(*) from parents), 'rows', coalesce(jsonb_agg(r
      order by combined_invoiced desc, parent_name, parent_id), '[]'))
    from (
      select p.id as parent_id, app.customer_name(c) as parent_name, p.subs as sub_count, i.combined_invoiced, i.combined_paid,
        i.combined_outstanding
      from parents p join public.ledgra_contacts c on c.id = p.id
      join (select parent_id, sum(total) as combined_invoiced, sum(paid) as combined_paid,
          sum(total - paid) as combined_outstanding
        from invoices group by 1) i on i.parent_id = p.id) r);
end $$;

select app.offer('public.ledgra_sub_customers(uuid,date,date)', 'authenticated');

create or replace function app.follow_balance() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_sign constant int := tg_argv[0];
  v_old numeric := 0;
  v_new numeric := 0;
begin
  if tg_op <> 'INSERT' and old.status <> 'draft' then
    v_old := v_sign * app.booked_part(old.company_id, coalesce(old.exchange_rate, 1), old.amount_paid, old.amount_due);
  end if;
  if tg_op <> 'DELETE' and new.status <> 'draft' then
    v_new := v_sign * app.booked_part(new.company_id, coalesce(new.exchange_rate, 1), new.amount_paid, new.amount_due);
  end if;
  if tg_op = 'UPDATE' and old.contact_id = new.contact_id then
    if v_old <> v_new then
      update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new - v_old where id = new.contact_id;
    end if;
    return null;
  end if;
  if v_old <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance - v_old where id = old.contact_id; end if;
  if v_new <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new where id = new.contact_id; end if;
  return null;
end $$;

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

create or replace function public.ledgra_customers_owe(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    select coalesce(jsonb_object_agg(contact_id, owed), '{}') from (
      select contact_id, sum(app.booked_part(company_id, coalesce(exchange_rate, 1), amount_paid, amount_due)) as owed
      from public.ledgra_invoices where company_id = p_company_id and amount_due > 0 and contact_id is not null group by 1) o);
end $$;

select app.offer('public.ledgra_customers_owe(uuid)', 'authenticated');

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

-- Where an invoice or a bill in another currency is paid in part, its contact owed a cent more or less than the books say.
update public.ledgra_contacts k set outstanding_balance = d.owed
from (
  select contact_id, sum(sign * app.booked_part(company_id, coalesce(rate, 1), paid, due)) as owed from (
    select company_id, contact_id, 1 as sign, amount_paid as paid, amount_due as due, exchange_rate as rate
    from public.ledgra_invoices where status <> 'draft'
    union all select company_id, contact_id, -1, amount_paid, amount_due, exchange_rate from public.ledgra_bills where status <> 'draft') open
  group by contact_id
) d where d.contact_id = k.id and d.owed <> k.outstanding_balance;
