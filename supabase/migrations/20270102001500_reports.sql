-- What the finance reports ask: every figure is summed here, over all rows, in the company's currency.

create function app.require_reports(p_company_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_finance_companies('reports.view') || app.my_finance_companies('accounting.view')) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
end $$;

-- ---------------------------------------------------------------- the lines behind a figure

-- What was posted to some accounts, oldest first, with the balance after each line since the first day.
-- `p_where` narrows it to a dimension, contact or project; an empty text there means lines without one.
-- One call gives so many lines after an offset, and always the totals of all.
create function public.ledgra_account_lines(
  p_company_id uuid, p_account_ids uuid[], p_from date default null, p_to date default null,
  p_where jsonb default '{}', p_offset int default 0, p_limit int default 1000
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare v_answer jsonb;
begin
  perform app.require_finance(p_company_id, 'accounting.view');
  with found as materialized (
    select l.id, l.position, l.account_id, l.base_debit as debit, l.base_credit as credit, l.description as own,
      e.id as entry_id, e.date, e.entry_number, e.description, e.source_type, e.source_id, e.posted_at
    from public.ledgra_journal_lines l
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id
    where l.account_id = any (p_account_ids) and e.company_id = p_company_id and e.is_posted
      and (p_from is null or e.date >= p_from) and (p_to is null or e.date <= p_to)
      and (p_where = '{}' or (
        (not p_where ? 'class_id' or l.class_id is not distinct from nullif(p_where ->> 'class_id', '')::uuid)
        and (not p_where ? 'cost_center_id' or l.cost_center_id is not distinct from nullif(p_where ->> 'cost_center_id', '')::uuid)
        and (not p_where ? 'location_id' or l.location_id is not distinct from nullif(p_where ->> 'location_id', '')::uuid)
        and (not p_where ? 'project_id' or l.project_id is not distinct from nullif(p_where ->> 'project_id', '')::uuid)
        and (not p_where ? 'contact_id' or l.contact_id is not distinct from nullif(p_where ->> 'contact_id', '')::uuid)))
  ), ordered as (
    select f.*, row_number() over w as n, sum(debit - credit) over w as balance
    from found f window w as (order by date, posted_at, length(entry_number), entry_number, position, id rows unbounded preceding)
  )
  select jsonb_build_object(
    'count', (select count(*) from found),
    'debit', (select coalesce(sum(debit), 0) from found),
    'credit', (select coalesce(sum(credit), 0) from found),
    'lines', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'date', date, 'entry_id', entry_id,
        'entry_number', entry_number, 'source_type', source_type, 'source_id', source_id,
        'description', coalesce(nullif(own, ''), description, ''), 'account_id', account_id, 'debit', debit,
        'credit', credit, 'balance', balance) order by n), '[]')
      from ordered where n > p_offset and n <= p_offset + p_limit))
  into v_answer;
  return v_answer;
end $$;
select app.offer('public.ledgra_account_lines(uuid, uuid[], date, date, jsonb, int, int)', 'authenticated');
