-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.plan_people_day(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  -- Named after the moment: where the workspace moves westwards, the same day comes again.
  select public.schedule_work('crewden-daily', jsonb_build_object('workspace_id', id, 'day', day), due, format('%s %s', id, extract(epoch from due)::bigint))
  from (select id, timezone, app.people_day(id) + 1 as day from public.workspaces where id = p_workspace_id) w
  cross join lateral (select day::timestamp at time zone timezone as due) d
$$;

create or replace function app.check_timezone() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.timezone <> 'UTC' and not exists (select from pg_catalog.pg_timezone_names where name = new.timezone) then
    -- A new workspace begins in its founder's, which nobody chose.
    if tg_op = 'UPDATE' then raise exception 'This time zone isn’t known.' using errcode = 'PT422'; end if;
    new.timezone := 'UTC';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.
