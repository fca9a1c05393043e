-- At six in the morning, UTC: every day, on Mondays, or on the first of the month.
create or replace function app.plan_report() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.frequency is null then
    new.next_run_at := null;
  elsif tg_op = 'INSERT' or new.frequency is distinct from old.frequency or current_user <> 'authenticated' then
    new.next_run_at := (date_trunc(v.unit, now() at time zone 'UTC') + v.length + interval '6 hours') at time zone 'UTC'
    from (values ('daily', 'day', interval '1 day'), ('weekly', 'week', interval '7 days'),
      ('monthly', 'month', interval '1 month')) v (frequency, unit, length)
    where v.frequency = new.frequency;
  else
    new.next_run_at := old.next_run_at;
  end if;
  return new;
end $$;

create or replace function app.schedule_report() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('inkseal-report', jsonb_build_object('report_id', new.id), new.next_run_at,
    format('%s %s', new.id, new.next_run_at));
  return null;
end $$;

-- Whom a report may go to now: those of its recipients who can read the workspace's agreements themselves.
create or replace function public.inkseal_report_readers(p_report_id uuid) returns setof text
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_claims text := current_setting('request.jwt.claims', true);
begin
  for v in
    select r.workspace_id, u.id, u.email from public.inkseal_reports r
    join public.workspace_members m on m.workspace_id = r.workspace_id
    join auth.users u on u.id = m.user_id
    where r.id = p_report_id and lower(u.email) in (select lower(trim(one)) from unnest(r.recipients) one)
  loop
    -- The rule that holds on the page, asked for each of them.
    perform set_config('request.jwt.claims',
      jsonb_build_object('sub', v.id, 'email', v.email, 'role', 'authenticated')::text, true);
    if v.workspace_id = any (app.my_agreement_workspaces()) then return next v.email; end if;
  end loop;
  perform set_config('request.jwt.claims', coalesce(v_claims, ''), true);
end $$;
select app.offer('public.inkseal_report_readers(uuid)', 'service_role');
