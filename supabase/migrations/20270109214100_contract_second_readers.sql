-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.pactora_note_writer() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.revision > old.revision and app.approval_state('pactora_approvals', old.id, old.revision) = 'approved' then
    new.writers := '{}';
  end if;
  if auth.uid() is not null and auth.uid() <> all (new.writers) and (tg_op = 'INSERT' or new.revision > old.revision) then
    new.writers := new.writers || auth.uid();
  end if;
  return new;
end $$;

create or replace function app.pactora_tell_of_contracts() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if tg_op = 'INSERT' then
    for v in select array_agg(n::public.pactora_contracts) as told, owner_id from new_rows n group by workspace_id, owner_id loop
      perform app.happened(v.told, 'created', array[v.owner_id]);
    end loop;
  elsif tg_op = 'DELETE' then
    for v in
      select array_agg(o::public.pactora_contracts) as told, owner_id from old_rows o
      where exists (select from public.workspaces where id = o.workspace_id) group by workspace_id, owner_id
    loop
      perform app.happened(v.told, 'deleted', array[v.owner_id], '{"place": "audit"}');
    end loop;
    -- Whoever reads what remains of the log may never have seen what somebody earned.
    update public.history h set details = '{}', record_title = 'Employment contract ' || coalesce(o.contract_number, '')
    from old_rows o where o.is_personal and h.record_id = o.id and h.record_table = 'pactora_contracts';
  else
    for v in
      select array_agg(n::public.pactora_contracts order by n.id) as told, n.owner_id, e.event, e.details
      from new_rows n join old_rows o using (id) cross join lateral (
        select case
            when n.status = 'pending_signature' and o.status <> n.status then 'sent'
            when n.execution_date is not null and o.execution_date is null and n.status <> o.status then 'signed'
            when o.status = 'pending_signature' and n.status <> o.status then 'not_signed'
            when n.expiration_date > o.expiration_date and n.former_end is not null then 'renewed'
            when n.status <> o.status then 'status_changed'
            when n.archived_at is not null and o.archived_at is null then 'archived'
            when n.archived_at is null and o.archived_at is not null then 'restored'
            else 'changed' end as event,
          case when n.status <> o.status then jsonb_build_object('from', o.status, 'to', n.status) else '{}' end
            || case when n.expiration_date > o.expiration_date and n.former_end is not null then jsonb_build_object(
              'notice', format('“%s” goes on until %s', n.title, app.written_day(n.expiration_date))) else '{}' end
            || jsonb_strip_nulls(jsonb_build_object('by', case when n.status = 'pending_signature' and auth.uid() is null then (
              select app.person_label(created_by) from public.inkseal_documents where id = n.agreement_id) end))
            || app.changes(o::public.pactora_contracts, n::public.pactora_contracts, 'title', 'description', 'contract_type', 'priority', 'department',
            'value', 'currency', 'effective_date', 'expiration_date', 'renewal_notice_date', 'notice_period_days', 'auto_renew', 'renewal_terms',
            'jurisdiction', 'governing_law', 'contract_number', 'owner_id', 'tags') as details) e
      where e.details -> 'changes' <> '{}' or e.event <> 'changed'
      group by n.workspace_id, n.owner_id, e.event, e.details
    loop
      -- Without changes to list, app.happened takes nothing to have happened.
      perform app.happened(v.told, v.event,
        -- Signing is told by the server, and whoever sent it knows. Approvals tell of themselves.
        case when v.event = 'sent'
          -- What renewed itself is told of in the morning, all at once.
          or v.event = 'renewed' and auth.uid() is null
          or v.event = 'status_changed' and (array[v.details ->> 'from', v.details ->> 'to'] && '{pending_approval,approved}'
          -- A term begins on the day that everybody knows.
          or v.details ->> 'to' = 'active' and v.details ->> 'from' in ('signed', 'renewed')) then '{}' else array[v.owner_id] end,
        case v.details -> 'changes' when '{}' then v.details - 'changes' else v.details end
          || case when v.event = 'status_changed' then (
            select jsonb_build_object('notice', format('“%s” is now %s', (v.told[1]).title, state), 'notices', '%s contracts are now ' || state)
            from (select case v.details ->> 'to' when 'draft' then 'back in draft' when 'negotiation' then 'being negotiated' else v.details ->> 'to' end as state) s)
          else '{}' end);
    end loop;
  end if;
  return null;
end $$;

create or replace function app.pactora_renew_by_itself(p_workspace_id uuid, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_told record;
  v_months int;
  v_end date;
  v_renewed uuid[] := '{}';
  v_open uuid[] := '{}';
begin
  for v in
    select * from public.pactora_contracts
    where workspace_id = p_workspace_id and auto_renew and archived_at is null and status = any ('{active,renewed}')
      and coalesce(renewal_notice_date, expiration_date) < p_today and expiration_date is not null order by id for no key update
  loop
    v_months := app.term_months(v.renewal_terms);
    if v_months is not null then
      v_end := v.expiration_date;
      loop
        v_end := app.next_end(v_end, v_months, v.effective_date);
        exit when v_end >= p_today;
      end loop;
      perform app.pactora_renew(v, v_end);
      v_renewed := v_renewed || v.id;
    -- And once more when the term is over: until somebody says so, no notice period follows.
    elsif app.pactora_is_new(v.id, v.id, case when v.expiration_date < p_today then 'renewal_late' else 'renewal_open' end, v.expiration_date) then
      v_open := v_open || v.id;
    end if;
  end loop;
  -- After an import there may be hundreds.
  for v_told in
    select case when id = any (v_open) then 'renewal_open' else 'renewed' end as event, app.pactora_keeper(c) as person,
      array_agg(c order by expiration_date, id) as contracts, min(title) as title, min(expiration_date) as day
    from public.pactora_contracts c where id = any (v_renewed || v_open) group by 1, 2
  loop
    perform app.notify(v_told.contracts, v_told.event, array[v_told.person], case v_told.event
      when 'renewed' then jsonb_build_object('notice', format('“%s” goes on until %s', v_told.title, app.written_day(v_told.day)),
        'notices', '%s contracts have renewed themselves')
      else jsonb_build_object('severity', 'warning', 'place', 'renewals', 'notice', format('“%s” renews itself. Until when?', v_told.title),
        'notices', '%s contracts renew themselves. Until when?') || case when cardinality(v_told.contracts) = 1 then jsonb_build_object(
          'message', format('Its terms don’t say how long it goes on after %s.', app.written_day(v_told.day))) else '{}' end end
      || case when cardinality(v_told.contracts) > 1 then '{"place": "renewals"}' else '{}' end::jsonb);
  end loop;
end $$;

create or replace function public.contract_dates(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(id, title, effective_date, expiration_date, auto_renew, renewal_notice_date) order by title, id), '[]')
  from public.pactora_contracts where workspace_id = p_workspace_id and archived_at is null and status = any ('{signed,active,renewed}')
$$;

select app.offer('public.contract_dates(uuid)', 'authenticated');

create or replace function app.pactora_signing(p_signing_status text, p_contract_status text) returns text language sql immutable set search_path = '' as $$
  select case when p_signing_status = 'pending' and p_contract_status in ('signed', 'active', 'renewed', 'expired', 'terminated', 'cancelled')
    then 'elsewhere' else p_signing_status end
$$;

create or replace function public.pactora_counterparties(p_workspace_id uuid, p_search text default '', p_from int default 0)
returns table (name text, company text, email text, contracts int, entries int, roles text[], statuses text[], latest_contract text, latest_at timestamptz)
language sql stable set search_path = '' as $$
  with sought as (select '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%' as pattern)
  select (array_agg(p.name order by p.created_at desc, p.id))[1], (array_agg(p.company order by p.created_at desc, p.id))[1],
    (array_agg(p.email order by p.created_at desc, p.id))[1], count(distinct c.id)::int, count(*)::int,
    array(select r from unnest(array_agg(p.role order by p.created_at desc)) with ordinality u (r, n) group by r order by min(n)),
    array(select s from unnest(array_agg(app.pactora_signing(p.signing_status, c.status) order by p.created_at desc)) with ordinality u (s, n) group by s order by min(n)),
    (array_agg(c.title order by p.created_at desc, p.id))[1], max(p.created_at)
  from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id, sought
  where c.workspace_id = p_workspace_id and concat_ws(' ', p.name, p.company, p.email) ilike pattern
  group by lower(p.name), lower(coalesce(p.company, ''))
  order by count(*) desc, max(p.created_at) desc, lower(p.name), lower(coalesce(p.company, '')) offset greatest(p_from, 0) limit 100
$$;

select app.offer('public.pactora_counterparties(uuid,text,int)', 'authenticated');

create or replace function public.pactora_party_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'totalParties', count(distinct (lower(p.name), lower(coalesce(p.company, '')))),
    'totalCompanies', count(distinct lower(p.company)) filter (where p.company <> ''),
    'totalSigned', count(*) filter (where p.signing_status = 'signed'),
    'totalPending', count(*) filter (where app.pactora_signing(p.signing_status, c.status) = 'pending'),
    'totalContracts', count(distinct p.contract_id))
  from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id where c.workspace_id = p_workspace_id
$$;

select app.offer('public.pactora_party_figures(uuid)', 'authenticated');

create or replace function public.pactora_party_entries(p_workspace_id uuid, p_name text, p_company text)
returns table (id uuid, contract_id uuid, contract_title text, role text, signing_status text, created_at timestamptz)
language sql stable set search_path = '' as $$
  select p.id, c.id, c.title, p.role, app.pactora_signing(p.signing_status, c.status), p.created_at
  from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id
  where c.workspace_id = p_workspace_id and lower(p.name) = lower(p_name) and lower(coalesce(p.company, '')) = lower(coalesce(p_company, ''))
  order by p.created_at desc, p.id limit 200
$$;

select app.offer('public.pactora_party_entries(uuid,text,text)', 'authenticated');

create or replace function public.contract_renewals(p_workspace_id uuid, p_urgency text default null, p_from int default 0)
returns setof public.pactora_contracts language sql stable set search_path = '' as $$
  select c.* from public.pactora_contracts c cross join (select app.workspace_day(p_workspace_id) as today) t
  where workspace_id = p_workspace_id and archived_at is null and status <> all ('{cancelled,terminated}')
    and (p_urgency is null or case p_urgency when 'running' then status <> 'expired' and coalesce(expiration_date >= today, true)
        or auto_renew and status in ('active', 'renewed')
      else app.renewal_urgency(expiration_date, auto_renew, renewal_notice_date, today) = p_urgency end)
  order by expiration_date nulls last, id limit 200 offset p_from
$$;

select app.offer('public.contract_renewals(uuid,text,integer)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
