-- Contracts from above: what falls on which day, and how they fare.

-- The days between two that matter in a workspace's contracts, and what they still ask for: whole, past the row limit.
create or replace function public.contract_calendar(p_workspace_id uuid, p_from date, p_to date) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_strip_nulls(jsonb_build_object('id', prefix || '-' || id, 'date', day, 'type', type, 'title', title,
    'contractId', contract_id, 'contractTitle', contract_title, 'status', status)) order by place, title, id), '[]')
  from (
    select 1 as place, d.prefix, c.id, d.day, d.type, c.title || d.words as title, c.id as contract_id, c.title as contract_title, null as status
    from public.pactora_contracts c cross join lateral (values
      ('start', 'start', effective_date, ' starts'), ('exp', 'expiration', expiration_date, ' expires'),
      ('ren', 'renewal_deadline', renewal_notice_date, ' renewal deadline')) d (prefix, type, day, words)
    where workspace_id = p_workspace_id and archived_at is null and d.day between p_from and p_to
    union all
    select 2, 'obl', o.id, o.due_date, 'obligation', o.title, o.contract_id, coalesce(c.title, 'Unknown'), o.status
    from public.pactora_obligations o left join public.pactora_contracts c on c.id = o.contract_id
    where o.workspace_id = p_workspace_id and o.due_date between p_from and p_to and o.status <> all ('{completed,waived}')
  ) e
$$;
select app.offer('public.contract_calendar(uuid,date,date)', 'authenticated');

-- The dates of all contracts in force, for judging how they fare: [id, title, start, end, renews itself, last day for notice].
create or replace function public.contract_dates(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(id, title, effective_date, expiration_date, auto_renew, renewal_notice_date) order by title, id), '[]')
  from public.pactora_contracts where workspace_id = p_workspace_id and archived_at is null and status = any ('{signed,active,renewed}')
$$;
select app.offer('public.contract_dates(uuid)', 'authenticated');
