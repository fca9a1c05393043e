-- Kinds of work that repeat, each with the function that plans its next time and the name of its subject in the payload.
create table app.repeating_work (
  kind text primary key,
  planner text not null,
  subject text
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function ledgra_plan_watch(uuid);

drop function workstep_plan_morning(uuid);

create or replace function app.repeat_work(p_kind text, p_planner text, p_subject text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform format('%s(%s)', p_planner, case when p_subject is not null then 'uuid' end)::regprocedure;
  insert into app.repeating_work (kind, planner, subject) values (p_kind, p_planner, p_subject);
end $$;

create or replace function app.plan_next_time(p_work public.due_work) returns void language plpgsql set search_path = '' as $$
declare v constant app.repeating_work := (select r from app.repeating_work r where kind = p_work.kind);
begin
  if v.kind is null then return; end if;
  execute format('select %s(%s)', v.planner, case when v.subject is not null then '$1' end) using (p_work.payload ->> v.subject)::uuid;
end $$;

create or replace function public.claim_work(p_lanes text[] default '{}', p_kinds text[] default '{}')
returns setof public.due_work language plpgsql security definer set search_path = '' as $$
declare v public.due_work;
begin
  update public.due_work set status = 'failed', last_error = 'It was stopped each time before it could finish.'
  where status = 'running' and due_at <= now() and attempts >= 8;

  loop
    update public.due_work
    set status = 'running', attempts = attempts + 1, due_at = now() + interval '10 minutes'
    where id = (
      select id from public.due_work
      where status in ('waiting', 'running') and due_at <= now()
        and kind <> all (p_kinds) and (lane is null or lane <> all (p_lanes))
      order by due_at limit 1 for update skip locked
    )
    returning * into v;
    exit when not found;
    begin
      perform app.plan_next_time(v);
      return next v;
      return;
    exception when others then
      perform public.finish_work(v.id, 'Its next time could not be planned: ' || sqlerrm);
    end;
  end loop;

  delete from public.due_work where status = 'done' and updated_at < now() - interval '30 days';
end $$;

select app.offer('public.claim_work(text[],text[])', 'service_role');

create or replace function public.crewden_daily(p_workspace_id uuid, p_since date default null) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.people_day(p_workspace_id);
  v_since constant date := least(p_since, v_today);
  v record;
  t public.crewden_transfers;
begin
  for t in select * from public.crewden_transfers where workspace_id = p_workspace_id and applied_at is null and effective_date <= v_today and employee_id is not null
  loop perform app.apply_transfer(t); end loop;
  update public.crewden_employees e set salary = app.salary_on(e.id, v_today)
  where workspace_id = p_workspace_id and id in (select employee_id from public.crewden_salaries where workspace_id = p_workspace_id and from_day > v_since - 40)
    and salary is distinct from app.salary_on(e.id, v_today);
  update public.crewden_employees set employment_status = leaves_as
  where workspace_id = p_workspace_id and leaves_as is not null and termination_date < v_today and employment_status <> leaves_as;
  update public.crewden_compliance set status = case when expiry_date < v_today then 'expired' else 'expiring_soon' end
  where workspace_id = p_workspace_id and status = any ('{valid,expiring_soon}') and expiry_date <= v_today + reminder_days
    and status <> case when expiry_date < v_today then 'expired' else 'expiring_soon' end;
  update public.crewden_employee_licenses set status = 'expired' where workspace_id = p_workspace_id and status = 'active' and expiry_date < v_today;

  for v in
    select p.*, e.first_name || ' ' || e.last_name as name, case when p.day < v_today then 'ended' else 'ends' end as verb from app.people_papers(p_workspace_id) p join public.crewden_employees e on e.id = p.employee_id
    where exists (select from unnest('{30,7,1}'::int[]) ahead where p.day - ahead between v_since and v_today) and e.employment_status <> all ('{terminated,resigned}')
  loop
    perform app.tell_person(p_workspace_id, array[app.account_of(v.employee_id)], format('%s %s on %s', v.what, v.verb, to_char(v.day, 'FMDD FMMonth')), 'Yours', v.place);
    perform app.tell_person(p_workspace_id, array_remove(app.hr_of(p_workspace_id), app.account_of(v.employee_id)),
      format('%s of %s %s on %s', v.what, v.name, v.verb, to_char(v.day, 'FMDD FMMonth')), null, v.place);
  end loop;
end $$;

select app.offer('public.crewden_daily(uuid,date)', 'service_role');

create or replace function app.dealwright_plan_day(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.dealwright_day(p_workspace_id);
  v_due constant timestamptz := (v_today + 1 + time '05:00') at time zone coalesce(app.dealwright_zone(p_workspace_id), 'UTC');
begin
  perform public.schedule_work('dealwright-daily', jsonb_build_object('workspace_id', id, 'since', v_today), v_due,
    id || ' ' || extract(epoch from v_due)::bigint)
  from public.workspaces where id = p_workspace_id;
end $$;

create or replace function public.dealwright_daily(p_workspace_id uuid, p_since date default null) returns uuid[]
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return '{}'; end if;
  perform app.dealwright_remind(p_workspace_id, coalesce(p_since, app.dealwright_day(p_workspace_id) - 1));
  perform app.dealwright_snapshot_of(id) from public.dealwright_pipelines where workspace_id = p_workspace_id;
  delete from public.dealwright_deals where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_contacts where workspace_id = p_workspace_id and deleted_at is not null
    and updated_at < now() - case when merged_into is null then interval '1 day' else interval '90 days' end;
  delete from public.dealwright_activities where workspace_id = p_workspace_id and deleted_at is not null and updated_at < now() - interval '1 day';
  delete from public.dealwright_api_logs where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  delete from public.dealwright_notifications where workspace_id = p_workspace_id and created_at < now() - interval '90 days';
  return array(
    select p.user_id from public.dealwright_notification_prefs p
    join public.workspace_members m using (user_id, workspace_id)
    where p.workspace_id = p_workspace_id and p.email_digest
      and (p.digest_frequency = 'daily' or extract(isodow from app.dealwright_day(p_workspace_id)) = 1));
end $$;

select app.offer('public.dealwright_daily(uuid,date)', 'service_role');

create or replace function public.ledgra_plan_rates(p_company_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('fiscora-exchange-rates', jsonb_build_object('company_id', id), now() + days * interval '1 day',
    id || ' ' || current_date + days)
  from public.ledgra_companies join (values ('daily', 1), ('weekly', 7)) v (cadence, days)
    on cadence = app.setting('fiscora', settings, 'fx', 'refresh_cadence')
  where id = p_company_id
$$;

select app.offer('public.ledgra_plan_rates(uuid)', 'service_role');

create or replace function app.plan_payment_reminders(p_company_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('fiscora-payment-reminders', jsonb_build_object('company_id', company_id),
    greatest(now(), day + interval '7 hours'), company_id || ' ' || day::date)
  from public.ledgra_payment_reminder_settings, generate_series(current_date, current_date + 1, interval '1 day') day
  where company_id = p_company_id and enabled
$$;

create or replace function app.await_reminders() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.plan_payment_reminders(new.company_id);
  return null;
end $$;

create or replace function public.ledgra_begin_archive_sweep(p_company_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('fiscora-reconciliation-archive', jsonb_build_object('report_id', id, 'lane', company_id), now(), id || ' ' || current_date)
  from public.ledgra_reconciliation_reports where company_id = p_company_id and status = 'signed_off';
$$;

select app.offer('public.ledgra_begin_archive_sweep(uuid)', 'service_role');

create or replace function app.plan_watch(p_company_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_next timestamptz;
begin
  if not app.has_finance_company(p_company_id) then return; end if;
  v_next := app.next_report_run(p_company_id, 'daily');
  perform public.schedule_work('fiscora-watch', jsonb_build_object('company_id', p_company_id), v_next,
    format('%s %s', p_company_id, extract(epoch from v_next)));
end $$;

create or replace function public.heraldo_daily(p_workspace_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_rule public.heraldo_engagement_rules;
  v_count int;
  v_most int := 0;
begin
  for v_rule in select * from public.heraldo_engagement_rules where workspace_id = p_workspace_id and is_active loop
    v_most := greatest(v_most, app.heraldo_run_rule(v_rule));
  end loop;
  if v_most > 0 then return true; end if;

  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes)
  select p_workspace_id, d.date, count(*) filter (where created_at < ends and coalesce(unsubscribed_at >= ends, true)),
    count(*) filter (where created_at >= starts and created_at < ends),
    count(*) filter (where unsubscribed_at >= starts and unsubscribed_at < ends)
  from (
    select day::date as date, day at time zone zone as starts, (day + interval '1 day') at time zone zone as ends
    from app.workspace_zone(p_workspace_id) zone, date_trunc('day', now() at time zone zone - interval '1 day') day
  ) d left join public.heraldo_subscribers s on s.workspace_id = p_workspace_id
  group by d.date on conflict (workspace_id, date) do nothing;

  for v_segment in select * from public.heraldo_segments where workspace_id = p_workspace_id and is_smart loop
    execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
      app.filter_sql('public.heraldo_subscribers', v_segment.conditions)) into v_count using p_workspace_id;
    update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = v_segment.id;
  end loop;

  perform app.heraldo_report(p_workspace_id);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_visits where hour < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';
  return false;
end $$;

select app.offer('public.heraldo_daily(uuid)', 'service_role');

create or replace function app.heraldo_plan(p_workspace_id uuid) returns boolean language sql set search_path = '' as $$
  select public.schedule_work('heraldo-daily', jsonb_build_object('workspace_id', p_workspace_id),
    date_trunc('day', now(), zone) + interval '1 day 10 minutes', p_workspace_id || ' ' || (now() at time zone zone)::date)
  from app.workspace_zone(p_workspace_id) zone
  where exists (select from public.heraldo_subscribers where workspace_id = p_workspace_id)
$$;

create or replace function public.inkseal_open_agreement(
  p_document_id uuid, p_path text, p_sha256 text, p_file_size bigint, p_pages integer, p_user_id uuid
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_document public.inkseal_documents;
  v_known text;
begin
  select * into v_document from public.inkseal_documents where id = p_document_id for update;
  if v_document.status in ('completed', 'declined', 'voided') then
    raise exception 'This agreement is closed.' using errcode = 'PT409', detail = 'closed';
  end if;
  if v_document.expires_at <= now() then
    raise exception 'The time to sign is over. Choose a later end first.' using errcode = 'PT422', detail = 'expired';
  end if;
  select sha256 into v_known from public.inkseal_file_digests
  where document_id = p_document_id and kind = 'original' order by created_at desc limit 1;
  if v_document.sent_at is not null and v_known is distinct from p_sha256 then
    raise exception 'The stored file is no longer the one that was sent.' using errcode = 'PT409', detail = 'file_changed';
  end if;
  insert into public.inkseal_file_digests (document_id, kind, path, sha256, file_size)
  values (p_document_id, 'original', p_path, p_sha256, p_file_size) on conflict do nothing;
  if v_document.sent_at is null and not exists (
    select from public.inkseal_audit_trail where document_id = p_document_id and action = 'sent'
  ) then
    perform app.note_agreement(p_document_id, null, 'sent', '{}', jsonb_build_object('user_id', p_user_id));
  end if;
  update public.inkseal_documents set
    status = case when status = 'in_progress' then status
      when exists (select from public.inkseal_signers
        where document_id = p_document_id and status in ('signed', 'completed')) then 'in_progress'
      else 'pending' end,
    sent_at = coalesce(sent_at, now()), scheduled_send_at = null, page_count = p_pages
  where id = p_document_id;
  perform app.schedule_reminders(p_document_id);
end $$;

select app.offer('public.inkseal_open_agreement(uuid,text,text,bigint,integer,uuid)', 'service_role');

create or replace function app.schedule_reminders(p_document_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('inkseal-reminders', jsonb_build_object('document_id', id),
    now() + interval '1 day', format('%s %s', id, current_date))
  from public.inkseal_documents d where id = p_document_id and status in ('pending', 'in_progress')
    and exists (select from public.inkseal_reminder_schedules where document_id = d.id and is_enabled)
$$;

create or replace function app.plan_retention(p_policy_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('inkseal-retention', jsonb_build_object('policy_id', id, 'lane', id),
    now() + interval '1 day', format('%s %s', id, current_date + 1))
  from public.inkseal_retention_policies where id = p_policy_id and is_active and not legal_hold
$$;

create or replace function public.sharewick_warn_of_expiry() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_notice uuid;
begin
  for v in
    with latest as (
      select distinct on (company_id) * from public.sharewick_valuations
      where status = 'active' and valuation_date <= current_date
      order by company_id, is_active desc, valuation_date desc, created_at desc
    )
    select c.id as company_id, c.name, c.workspace_id, l.id, l.expiry_date, l.expiry_date - current_date as days_left,
      warning.days, app.setting('sharewick', s.settings, 'valuation_expiry', 'email_admins') = 'true' as by_mail
    from latest l
    join public.sharewick_companies c on c.id = l.company_id
    left join public.sharewick_settings s on s.company_id = l.company_id
    cross join lateral (
      -- What is no number is left out: one company's settings must not end everyone's warnings.
      select min(mark) as days from (
        select case jsonb_typeof(day) when 'number' then day::text::numeric end as mark
        from jsonb_array_elements(case jsonb_typeof(s.settings -> 'valuation_expiry' -> 'windows')
          when 'array' then s.settings -> 'valuation_expiry' -> 'windows'
          else app.setting_defaults() #> '{sharewick,valuation_expiry,windows}' end) day
      ) marks
      where mark >= l.expiry_date - current_date
    ) warning
    where l.expiry_date > current_date and warning.days is not null
      and app.setting('sharewick', s.settings, 'valuation_expiry', 'enabled') <> 'false'
      and not exists (
        select from public.sharewick_notifications n
        where n.related_entity_id = l.id and n.metadata -> 'days' = to_jsonb(warning.days))
  loop
    insert into public.sharewick_notifications
      (company_id, type, title, message, severity, related_entity_type, related_entity_id, metadata, action_url)
    values (
      v.company_id, 'valuation_expiry',
      'Valuation runs out in ' || v.days_left || case v.days_left when 1 then ' day' else ' days' end,
      'It holds until ' || to_char(v.expiry_date, 'FMMonth FMDD, YYYY') || '. Options granted later need a new one.',
      case when v.days_left <= 30 then 'warning' else 'info' end,
      'valuation', v.id, jsonb_build_object('days', v.days), '#view=compliance/overview'
    ) returning id into v_notice;
    if v.by_mail then
      perform public.schedule_work('notice-mail',
        jsonb_build_object('noticeId', v_notice, 'userId', m.user_id), now(), v_notice || ' ' || m.user_id)
      from public.workspace_members m where m.workspace_id = v.workspace_id and m.role in ('owner', 'admin');
    end if;
  end loop;
end $$;

select app.offer('public.sharewick_warn_of_expiry()', 'service_role');

create or replace function app.plan_valuation_look() returns void language sql set search_path = '' as $$
  select public.schedule_work('valuation-expiry', '{}', current_date + interval '1 day', (current_date + 1)::text)
  where exists (select from public.sharewick_valuations where expiry_date > current_date)
$$;

create or replace function app.workstep_plan_day(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('workstep-morning', jsonb_build_object('workspace_id', id),
    date_trunc('day', now(), 'UTC') + interval '1 day 5 hours', id || ' ' || (now() at time zone 'UTC')::date)
  from public.workspaces where id = p_workspace_id
$$;
set check_function_bodies = on;
-- End of the functions.

select app.repeat_work('crewden-daily', 'app.plan_people_day', 'workspace_id');
select app.repeat_work('dealwright-daily', 'app.dealwright_plan_day', 'workspace_id');
select app.repeat_work('heraldo-daily', 'app.heraldo_plan', 'workspace_id');
select app.repeat_work('workstep-morning', 'app.workstep_plan_day', 'workspace_id');
select app.repeat_work('fiscora-watch', 'app.plan_watch', 'company_id');
select app.repeat_work('fiscora-payment-reminders', 'app.plan_payment_reminders', 'company_id');
select app.repeat_work('fiscora-exchange-rates', 'public.ledgra_plan_rates', 'company_id');
select app.repeat_work('fiscora-reconciliation-sweep', 'app.plan_archive_sweep', 'company_id');
select app.repeat_work('inkseal-reminders', 'app.schedule_reminders', 'document_id');
select app.repeat_work('inkseal-retention', 'app.plan_retention', 'policy_id');
select app.repeat_work('valuation-expiry', 'app.plan_valuation_look');

-- What had ended for good because of one bad day begins anew.
do $$
declare v public.due_work;
begin
  for v in
    select w.* from public.due_work w join app.repeating_work r using (kind)
    where w.status = 'failed' and not exists (
      select from public.due_work n where n.kind = w.kind and n.status in ('waiting', 'running')
        and n.payload ->> r.subject is not distinct from w.payload ->> r.subject)
  loop
    begin
      perform app.plan_next_time(v);
    exception when others then
      raise warning 'The next "%" could not be planned: %', v.kind, sqlerrm;
    end;
  end loop;
end $$;
