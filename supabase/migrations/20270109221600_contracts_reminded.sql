-- Who was reminded: somebody else may see to a contract by then.
alter table app.pactora_reminders add column person_id uuid;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.pactora_is_new(uuid,uuid,text,date);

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
          when v.event = 'changed' and v.details -> 'changes' ? 'owner_id' then jsonb_build_object(
            'notice', format('“%s” is yours to see to', (v.told[1]).title), 'notices', '%s contracts are yours to see to')
          else '{}' end);
    end loop;
  end if;
  return null;
end $$;

create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_new jsonb;
  v_known jsonb;
  v_currency constant text := app.dealwright_currency(p_workspace_id);
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  -- By its place in the file whether a row says what stands here. Of what it leaves open it says nothing.
  with asked as materialized (select n, r from jsonb_array_elements(p_rows) with ordinality e (r, n)),
  found as (
    select n, r, c from asked join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.title = r ->> 'title'
    union all
    select n, r, c from asked join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.contract_number = r ->> 'contract_number'
  )
  select coalesce(jsonb_object_agg(n, agrees), '{}') into v_known from (
    select n, bool_or(not exists (
      select from jsonb_each(r) f where f.value not in ('null', 'false') and f.value is distinct from to_jsonb(c) -> f.key and f.key in (
        'title', 'counterparty', 'value', 'currency', 'effective_date', 'expiration_date', 'notice_period_days', 'renewal_notice_date', 'auto_renew'))) as agrees
    from found cross join lateral (
      select ((c).counterparty, (c).effective_date, (c).expiration_date, (c).value, (c).currency) is not distinct from
        (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric, coalesce(r ->> 'currency', v_currency)) as is_same
    ) s
    -- A number is given once, but for annexes: with another title it is the same contract where all else is.
    where case when r ->> 'contract_number' <> '' then (c).contract_number = r ->> 'contract_number'
        and ((c).title = r ->> 'title' or is_same and (c).effective_date is not null)
      else is_same and (c).title = r ->> 'title' end
    group by n) k;
  select jsonb_agg(r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[n], 'parties', case
      when r ->> 'counterparty' is null then '[]'
      else jsonb_build_array(jsonb_build_object('name', r ->> 'counterparty', 'company', r ->> 'counterparty', 'email', r ->> 'email')) end)
    -- Lists keep what is over as active. It would count as in force until the next morning.
    || case when r ->> 'status' = 'active' and r ->> 'auto_renew' is distinct from 'true'
      and (r ->> 'expiration_date')::date < app.workspace_day(p_workspace_id) then '{"status": "expired"}' else '{}' end::jsonb order by n) into v_new
  from jsonb_array_elements(p_rows) with ordinality e (r, n) where not v_known ? n::text;
  if v_new is not null then perform app.pactora_add_contracts(v_new); end if;
  perform set_config('app.is_quiet', '', true);
  return jsonb_build_object('added', coalesce(jsonb_array_length(v_new), 0), 'differing', (
    select coalesce(jsonb_agg(p_rows -> (key::int - 1) -> 'title' order by key::int), '[]') from jsonb_each(v_known) where value = 'false'));
end $$;

select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');

create or replace function app.pactora_plan_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_plan_day(workspace_id), case when app.is_quiet() then
    -- Beside the next morning's, not in its place.
    app.wake_work('pactora-morning', now() + interval '1 minute', jsonb_build_object(
      'workspace_id', workspace_id, 'since', app.workspace_day(workspace_id), 'is_import', true)) end
  from (select distinct workspace_id from new_rows) w;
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
      v_renewed := v_renewed || v.id;
      -- Of an old contract, notice may have passed on the term that runs now as well.
      while coalesce(v.renewal_notice_date, v.expiration_date) < p_today loop
        v_end := v.expiration_date;
        loop
          v_end := app.next_end(v_end, v_months, v.effective_date);
          exit when v_end >= p_today;
        end loop;
        perform app.pactora_renew(v, v_end);
        select * into v from public.pactora_contracts where id = v.id;
      end loop;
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

create or replace function app.pactora_is_new(p_contract_id uuid, p_subject_id uuid, p_event text, p_day date, p_person_id uuid default null) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.pactora_reminders as r (contract_id, subject_id, event, day, person_id) values (p_contract_id, p_subject_id, p_event, p_day, p_person_id)
  on conflict (subject_id, event, day) do update set person_id = excluded.person_id where r.person_id <> excluded.person_id;
  return found;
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
      select c, event, day, app.pactora_keeper(c) as person from public.pactora_contracts c cross join lateral (values
        ('expires', expiration_date, case when not auto_renew then v_expiry end),
        -- Without a notice period, what renews itself can be ended until its last day.
        ('notice_ends', coalesce(renewal_notice_date, case when auto_renew then expiration_date end), v_renewal)) d (event, day, days)
      where workspace_id = p_workspace_id and archived_at is null and status = any ('{signed,active,renewed}')
        -- What passed while nothing ran is told as well, and so is a last day on which a contract was only entered.
        and day >= p_since and day <= p_today + days
    )
    select event, person, array_agg(c order by day, (c).id) as contracts, min(day) as day, bool_and((c).auto_renew) as renews,
      min((c).title) as title
    from due where app.pactora_is_new((c).id, (c).id, event, day, person) group by 1, 2
  loop
    perform app.notify(v.contracts, v.event, array[v.person], jsonb_build_object('severity', 'warning',
      'notice', format(case when v.event = 'expires' then '“%s” ends on %s' when v.renews then '“%s” renews itself unless you give notice by %s'
        else 'The last day for notice on “%s” is %s' end, v.title, app.written_day(v.day)),
      'notices', case v.event when 'expires' then '%s contracts end soon' else 'Notice periods of %s contracts end soon' end)
      || case when cardinality(v.contracts) > 1 then '{"place": "renewals"}' else '{}' end::jsonb);
  end loop;
end $$;

create or replace function app.pactora_remind_of_obligations(p_workspace_id uuid, p_since date, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_days constant int := coalesce(app.whole(app.pactora_setting(p_workspace_id, 'notif.obligationReminderDays')), 0);
begin
  for v in
    with due as materialized (
      select c, o, app.pactora_keeper(c, o.owner_id) as person from public.pactora_obligations o join public.pactora_contracts c on c.id = o.contract_id
      where o.workspace_id = p_workspace_id and o.status = any ('{upcoming,in_progress,overdue}') and c.archived_at is null
        and c.status <> all ('{cancelled,terminated}') and o.due_date >= p_since and o.due_date <= p_today + v_days
    )
    select person, array_agg(distinct (c).id) as ids,
      array_agg((o).title order by (o).due_date, (o).id) as titles, min((o).due_date) as day
    from due where app.pactora_is_new((c).id, (o).id, 'due', (o).due_date, person) group by 1
  loop
    perform app.notify(array(select c from public.pactora_contracts c where id = any (v.ids) order by id), 'obligation_due', array[v.person],
      jsonb_build_object('place', 'obligations', 'message', array_to_string(v.titles[:10], ', ')) || (
        select jsonb_build_object('notice', words, 'notices', replace(words, '%', '%%')) from (select case cardinality(v.titles)
          when 1 then format('“%s” is due on %s', v.titles[1], app.written_day(v.day))
          else cardinality(v.titles) || ' obligations are due soon' end as words) w));
  end loop;
end $$;

create or replace function app.next_notice(p_contract public.pactora_contracts, p_end date) returns date language sql immutable set search_path = '' as $$
  select case
    when ends is null then coalesce(notice, p_end - p_contract.notice_period_days)
    when notice is null or ends - notice = p_contract.notice_period_days then p_end - p_contract.notice_period_days
    when p_end is null then notice
    when ends + 1 + months = p_end + 1 then (notice + 1 + months)::date - 1
    else p_end - (ends - notice) end
  from (select p_contract.renewal_notice_date as notice, p_contract.expiration_date as ends, make_interval(months => (
    12 * (extract(year from p_end + 1) - extract(year from p_contract.expiration_date + 1))
    + extract(month from p_end + 1) - extract(month from p_contract.expiration_date + 1))::int) as months) m
$$;
set check_function_bodies = on;
-- End of the functions.

update app.pactora_reminders r set person_id = app.pactora_keeper(c, (select owner_id from public.pactora_obligations where id = r.subject_id))
from public.pactora_contracts c where c.id = r.contract_id;
