-- What happens to contracts by the day alone. Each morning once for a workspace; after days switched off, for all of them.

create or replace function app.pactora_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_due constant timestamptz := (v_today + 1 + time '06:00') at time zone app.workspace_zone(p_workspace_id);
begin
  perform public.schedule_work('pactora-morning', jsonb_build_object('workspace_id', id, 'since', v_today), v_due, id || ' ' || (v_today + 1))
  from public.workspaces where id = p_workspace_id;
end $$;

-- What comes from a file has run for years: its terms are brought up to date, and its owners told of the next days, once it is in.
create or replace function app.pactora_plan_days() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_plan_day(workspace_id), case when app.is_quiet() then
    -- Beside the next morning's, not in its place.
    app.wake_work('pactora-morning', now() + interval '1 minute', jsonb_build_object(
      'workspace_id', workspace_id, 'since', app.workspace_day(workspace_id), 'is_import', true)) end
  from (select distinct workspace_id from new_rows) w;
  return null;
end $$;

create or replace function public.pactora_morning(p_workspace_id uuid, p_since date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_since constant date := coalesce(p_since, v_today - 1);
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  update public.pactora_contracts set status = 'active', former_end = null
  where workspace_id = p_workspace_id and (status = 'signed' and effective_date <= v_today
    or status = 'renewed' and coalesce(former_end, '-infinity') < v_today);
  perform app.pactora_renew_by_itself(p_workspace_id, v_today);
  update public.pactora_contracts set status = 'expired'
  where workspace_id = p_workspace_id and status = 'active' and expiration_date < v_today and not auto_renew;

  perform app.pactora_remind_of_dates(p_workspace_id, v_since, v_today);
  perform app.pactora_remind_of_obligations(p_workspace_id, v_since, v_today);
  perform app.pactora_remind_of_approvals(p_workspace_id, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expiring_soon', 'expiration_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'renewal_deadline_approaching', 'renewal_notice_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expired', 'expiration_date', v_since, v_today);
  perform app.pactora_start_waiting_rules(p_workspace_id, v_since, v_today);
  perform app.pactora_shorten_log(p_workspace_id);
end $$;
select app.offer('public.pactora_morning(uuid,date)', 'service_role');

-- Once nobody can give notice any more, the next term is certain. Where the terms don't say how long that is, its owner is asked.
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

-- Who hears of a contract's dates: its owner, else whoever is left. Readers alone don't see it.
create or replace function app.pactora_keeper(p_contract public.pactora_contracts, p_first uuid default null) returns uuid
language sql stable security definer set search_path = '' as $$
  select user_id from public.workspace_members cross join (select array[p_first, p_contract.owner_id, p_contract.created_by] as people) p
  where workspace_id = p_contract.workspace_id and (user_id = any (people) and app.role_rank(role) >= app.role_rank('editor') or role = 'owner')
  order by array_position(people, user_id), created_at limit 1
$$;

-- True the first time that it is asked: people are reminded once of each date, and whoever takes over from them is, too.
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

-- Whoever was asked until a day hears of it the day before, and whoever asked hears if that day has passed: somebody may be away.
create or replace function app.pactora_remind_of_approvals(p_workspace_id uuid, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    select c as contract, c.id, c.title, a.id as approval_id, a.approver_id, a.requested_by, a.due_date, a.due_date < p_today as is_late
    from public.pactora_approvals a join public.pactora_contracts c on c.id = a.contract_id
    where c.workspace_id = p_workspace_id and c.archived_at is null and a.status = 'pending' and a.due_date <= p_today + 1 order by a.due_date, a.id
  loop
    continue when not app.pactora_is_new(v.id, v.approval_id, case when v.is_late then 'approval_late' else 'approval_due' end, v.due_date);
    perform app.notify(v.contract, 'approval_due', array[case when v.is_late then v.requested_by else v.approver_id end], jsonb_build_object(
      'severity', 'warning', 'place', format('contracts/%s/approvals', v.id)) || case when v.is_late then jsonb_build_object(
        'notice', format('%s hasn’t decided about “%s”', app.person_label(v.approver_id), v.title),
        'message', 'Remind them, or take the request back and ask somebody else.')
      else jsonb_build_object('notice', format('“%s” waits for your approval until %s', v.title, app.written_day(v.due_date))) end);
  end loop;
end $$;

-- For rules about approvals that wait: each working day counts, also those on which nothing ran.
create or replace function app.pactora_start_waiting_rules(p_workspace_id uuid, p_since date, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if not exists (select from public.rules where workspace_id = p_workspace_id and app = 'pactora' and event = 'approval_pending_too_long' and is_active) then
    return;
  end if;
  for v in
    select to_jsonb(c) as contract, waited.days from public.pactora_contracts c
    join lateral (
      select (min(greatest(a.created_at, (select max(decided_at) from public.pactora_approvals where request_id = a.request_id)))
        at time zone app.workspace_zone(p_workspace_id))::date as asked_on
      from public.pactora_approvals a where a.contract_id = c.id and a.status = 'pending') a on asked_on is not null
    cross join lateral (
      select count(*) filter (where extract(isodow from d) < 6 and d > asked_on) over (order by d) as days, d::date as day
      from generate_series(asked_on, p_today, interval '1 day') d) waited
    where c.workspace_id = p_workspace_id and c.status = 'pending_approval' and waited.day > p_since and extract(isodow from waited.day) < 6
  loop
    perform app.start_rules('pactora', p_workspace_id, v.contract, 'approval_pending_too_long', jsonb_build_object('days_pending', v.days));
  end loop;
end $$;
