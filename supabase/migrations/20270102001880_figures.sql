-- An account with a year's payments has a hundred thousand lines, and a page shows the first few hundred:
-- only those are put in order and get their balance. The totals are still those of all.
create or replace function public.ledgra_account_lines(
  p_company_id uuid, p_account_ids uuid[], p_from date default null, p_to date default null,
  p_where jsonb default '{}', p_offset int default 0, p_limit int default 1000
) returns json language plpgsql stable security definer set search_path = '' as $$
declare v_answer json;
begin
  perform app.require_finance(p_company_id, 'accounting.view');
  with found as materialized (
    select l.id, l.position, l.base_debit as debit, l.base_credit as credit, e.id as entry_id, e.date, e.posted_at, e.entry_number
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
  ), first as (
    select * from found order by date, posted_at, length(entry_number), entry_number, position, id limit p_offset + p_limit
  ), ordered as (
    select id, entry_id, debit, credit, row_number() over w as n, sum(debit - credit) over w as balance
    from first window w as (order by date, posted_at, length(entry_number), entry_number, position, id rows unbounded preceding)
  )
  select json_build_object('count', t.count, 'debit', t.debit, 'credit', t.credit,
    'lines', (
      select coalesce(json_agg(json_build_object('id', o.id, 'date', e.date, 'entry_id', e.id,
        'entry_number', e.entry_number, 'source_type', e.source_type, 'source_id', e.source_id,
        'description', coalesce(nullif(l.description, ''), e.description, ''), 'account_id', l.account_id, 'debit', o.debit,
        'credit', o.credit, 'balance', o.balance) order by n), '[]')
      from ordered o
      join public.ledgra_journal_lines l on l.id = o.id
      join public.ledgra_journal_entries e on e.id = o.entry_id
      where n > p_offset))
  into v_answer
  from (select count(*), coalesce(sum(debit), 0) as debit, coalesce(sum(credit), 0) as credit from found) t;
  return v_answer;
end $$;
