-- Works out a customer's statement for a period: one for each currency in which something is owed or moved.
-- With an id, that statement is brought up to date. Gives their ids.
create or replace function public.ledgra_make_statements(
  p_company_id uuid, p_contact_id uuid, p_from date, p_to date, p_message text default null, p_id uuid default null
) returns uuid[] language plpgsql security definer set search_path = '' as $$
declare
  v record;
  s public.ledgra_customer_statements;
  v_ids uuid[] := '{}';
  v_row jsonb;
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  perform app.lock_books(p_company_id);
  if p_to < p_from then
    raise exception 'Period start must be on or before period end.' using errcode = '23514';
  elsif not exists (select from public.ledgra_contacts where id = p_contact_id and company_id = p_company_id) then
    raise exception 'Customer not found' using errcode = 'PT404';
  end if;
  if p_id is not null then
    select * into s from public.ledgra_customer_statements where id = p_id and company_id = p_company_id and contact_id = p_contact_id;
    if s.id is null then raise exception 'Statement not found' using errcode = 'PT404'; end if;
  end if;
  for v in
    with moves as (select * from app.customer_moves(p_contact_id) where date <= p_to),
    open as (select currency, invoice_id, sum(amount) as rest from moves group by 1, 2 having sum(amount) > 0),
    aged as (select o.currency, o.rest, p_to - i.due_date as late from open o join public.ledgra_invoices i on i.id = o.invoice_id),
    buckets as (
      select currency, jsonb_build_object('current', coalesce(sum(rest) filter (where late <= 0), 0),
        '30', coalesce(sum(rest) filter (where late between 1 and 30), 0), '60', coalesce(sum(rest) filter (where late between 31 and 60), 0),
        '90', coalesce(sum(rest) filter (where late between 61 and 90), 0), '120plus', coalesce(sum(rest) filter (where late > 90), 0)) as aging
      from aged group by 1),
    sums as (
      select currency, coalesce(sum(amount) filter (where date < p_from), 0) as forward,
        coalesce(sum(amount) filter (where date >= p_from and what in ('invoice', 'void')), 0) as invoiced,
        coalesce(-sum(amount) filter (where date >= p_from and what not in ('invoice', 'void')), 0) as paid,
        sum(amount) as closing, bool_or(date >= p_from) as has_moved
      from moves group by 1)
    select sums.*, aging from sums left join buckets using (currency)
    where (has_moved or closing <> 0 or currency = s.currency) and (s.id is null or currency = s.currency)
    union all
    -- Someone without any movement gets a statement that says so.
    select coalesce(s.currency, c.currency, b.base_currency), 0, 0, 0, 0, false, null
    from public.ledgra_contacts c join public.ledgra_companies b on b.id = c.company_id
    where c.id = p_contact_id and not exists (select from moves where s.id is null or currency = s.currency)
    order by 1
  loop
    v_row := jsonb_build_object('contact_id', p_contact_id, 'company_id', p_company_id, 'period_start', p_from, 'period_end', p_to,
      'currency', v.currency, 'balance_forward', v.forward, 'total_invoiced', v.invoiced, 'total_paid', v.paid, 'closing_balance', v.closing,
      'aging', v.aging) || case when p_message is not null then jsonb_build_object('message', p_message) else '{}' end;
    v_ids := v_ids || app.write_row('ledgra_customer_statements', v_row || case when s.id is not null then jsonb_build_object('id', s.id)
      else jsonb_build_object('status', 'issued', 'statement_number', app.next_number(p_company_id, 'statement', 'ST')) end);
  end loop;
  update public.ledgra_customer_statements u set told = app.statement_activity(u) where id = any (v_ids);
  return v_ids;
end $$;
select app.offer('public.ledgra_make_statements(uuid,uuid,date,date,text,uuid)', 'authenticated');

-- A statement as it is written out: the record, whose it is, and each movement of its period. Printed again, it says what it
-- did: what was written up since would no longer come to its balance.
create or replace function public.ledgra_statement(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  s public.ledgra_customer_statements;
  v_told jsonb;
begin
  select * into s from public.ledgra_customer_statements where id = p_id;
  if auth.uid() is not null then perform app.require_finance(s.company_id, 'sales.view'); end if;
  v_told := coalesce(s.told, app.statement_activity(s));
  return v_told || jsonb_build_object('statement', to_jsonb(s) - 'told',
    'company', (select to_jsonb(c) || (v_told -> 'company') from public.ledgra_companies c where id = s.company_id),
    'contact', (select to_jsonb(c) || (v_told -> 'contact') from public.ledgra_contacts c where id = s.contact_id));
end $$;
select app.offer('public.ledgra_statement(uuid)', 'authenticated');

-- What a customer could still use of their credit at the end of a day, whatever was used, taken back or voided since.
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

-- What a statement tells beside its sums, as the books have it now.
create or replace function app.statement_activity(s public.ledgra_customer_statements) returns jsonb
language sql stable security definer set search_path = '' as $$
  select to_jsonb(p) || jsonb_build_object(
    -- What the customer could still set off at its end, and isn't part of what their invoices come to.
    'credit', app.credit_on(s.contact_id, s.currency, s.period_end),
    'moves', (select coalesce(jsonb_agg(to_jsonb(m) order by date, sort, number collate "C"), '[]') from app.customer_moves(s.contact_id) m
      where m.currency = s.currency and m.date between s.period_start and s.period_end))
  from app.parties_of(s.company_id, s.contact_id) p
$$;

create or replace function public.ledgra_mark_statement_sent(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_customer_statements set status = 'sent' where id = p_id
$$;
select app.offer('public.ledgra_mark_statement_sent(uuid)', 'service_role');
