-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.next_end(date,integer);

create or replace function app.pactora_complete_contract() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.is_personal := new.is_personal or new.contract_type = 'employment';
  new.title := trim(new.title);
  if tg_op = 'INSERT' then
    new.contract_number := coalesce(nullif(trim(new.contract_number), ''), app.pactora_next_number(new.workspace_id));
    new.revision := 1;
    if new.renewal_notice_date is null then
      new.renewal_notice_date := new.expiration_date - new.notice_period_days;
    end if;
    return new;
  end if;
  -- Renewals, calendar and reminders go by the last day for notice, which moves with the term unless it is written itself.
  if new.renewal_notice_date is not distinct from old.renewal_notice_date
    and (new.expiration_date, new.notice_period_days) is distinct from (old.expiration_date, old.notice_period_days)
  then
    new.renewal_notice_date := new.expiration_date - new.notice_period_days;
  end if;
  -- What people approve and sign: another number means another contract.
  new.revision := greatest(new.revision, old.revision) + (app.pactora_terms(new) is distinct from app.pactora_terms(old))::int;
  -- Where the former term ended matters until that day. It would be taken for the end of a later one.
  if new.status <> 'renewed' and new.former_end is not distinct from old.former_end then new.former_end := null; end if;
  new.updated_at := now();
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
        case when v.event = 'sent' or v.event = 'status_changed' and (array[v.details ->> 'from', v.details ->> 'to'] && '{pending_approval,approved}'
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
  v_months int;
  v_end date;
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
    -- And once more when the term is over: until somebody says so, no notice period follows.
    elsif app.pactora_is_new(v.id, v.id, case when v.expiration_date < p_today then 'renewal_late' else 'renewal_open' end, v.expiration_date) then
      perform app.notify(v, 'renewal_open', array[app.pactora_keeper(v)], jsonb_build_object('severity', 'warning',
        'notice', format('“%s” renews itself. Until when?', v.title), 'place', 'renewals',
        'message', format('Its terms don’t say how long it goes on after %s.', app.written_day(v.expiration_date))));
    end if;
  end loop;
end $$;

create or replace function app.pactora_remind_of_dates(p_workspace_id uuid, p_since date, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_expiry constant int := coalesce(app.whole(app.pactora_setting(p_workspace_id, 'notif.expirationWarningDays')), 0);
  v_renewal constant int := coalesce(app.whole(app.pactora_setting(p_workspace_id, 'notif.renewalReminderDays')), 0);
begin
  for v in
    with due as materialized (
      select c, event, day from public.pactora_contracts c cross join lateral (values
        ('expires', expiration_date, case when not auto_renew then v_expiry end),
        -- Without a notice period, what renews itself can be ended until its last day.
        ('notice_ends', coalesce(renewal_notice_date, case when auto_renew then expiration_date end), v_renewal)) d (event, day, days)
      where workspace_id = p_workspace_id and archived_at is null and status = any ('{signed,active,renewed}')
        -- What passed while nothing ran is told as well.
        and day > p_since and day <= p_today + days
    )
    select event, app.pactora_keeper(c) as person, array_agg(c order by day, (c).id) as contracts, min(day) as day, bool_and((c).auto_renew) as renews,
      min((c).title) as title
    from due where app.pactora_is_new((c).id, (c).id, event, day) group by 1, 2
  loop
    perform app.notify(v.contracts, v.event, array[v.person], jsonb_build_object('severity', 'warning',
      'notice', format(case when v.event = 'expires' then '“%s” ends on %s' when v.renews then '“%s” renews itself unless you give notice by %s'
        else 'The last day for notice on “%s” is %s' end, v.title, app.written_day(v.day)),
      'notices', case v.event when 'expires' then '%s contracts end soon' else 'Notice periods of %s contracts end soon' end)
      || case when cardinality(v.contracts) > 1 then '{"place": "renewals"}' else '{}' end::jsonb);
  end loop;
end $$;

create or replace function app.pactora_renew(p_contract public.pactora_contracts, p_end date) returns void
language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set expiration_date = p_end,
    renewal_notice_date = coalesce(p_end - (c.expiration_date - c.renewal_notice_date), p_end - c.notice_period_days),
    former_end = running.last_day,
    status = case when running.last_day >= app.workspace_day(c.workspace_id) then 'renewed' else 'active' end
  from (select coalesce(case p_contract.status when 'renewed' then p_contract.former_end end, p_contract.expiration_date) as last_day) running
  where id = p_contract.id
$$;

create or replace function app.next_end(p_end date, p_months int, p_begin date) returns date language sql immutable set search_path = '' as $$
  select case when (p_begin + make_interval(months => n))::date = p_end + 1 then p_begin + make_interval(months => n + p_months)
    else p_end + 1 + make_interval(months => p_months) end::date - 1
  from (select (12 * (extract(year from p_end + 1) - extract(year from p_begin)) + extract(month from p_end + 1) - extract(month from p_begin))::int as n) m
$$;
set check_function_bodies = on;
-- End of the functions.
