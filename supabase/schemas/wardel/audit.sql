-- What administrators do is written down with the change itself. Nobody writes here by hand.
create or replace function app.log_admin(
  p_event text, p_entity_type text default null, p_entity_id text default null, p_metadata jsonb default null
) returns void language sql security definer set search_path = '' as $$
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id, metadata, ip_address)
  values (auth.uid(), p_event, p_entity_type, p_entity_id, p_metadata, app.caller_address())
$$;

-- Who came into a workspace and by whose invitation, who was taken out, and who got another role. That somebody founded one is
-- no news, and one that is deleted, like an account, takes its memberships along.
create or replace function app.log_member() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id constant uuid := coalesce(new.workspace_id, old.workspace_id);
  v_workspace constant text := (select name from public.workspaces where id = v_workspace_id);
  v_person constant uuid := coalesce(new.user_id, old.user_id);
  v_email constant text := (select lower(email) from auth.users where id = v_person);
begin
  if auth.uid() is null or v_workspace is null or v_email is null or tg_op = 'INSERT' and new.role = 'owner' then return null; end if;
  perform app.log_admin(case tg_op when 'INSERT' then 'member_added' when 'DELETE' then 'member_removed' else 'member_role_changed' end,
    'user', v_person::text, jsonb_strip_nulls(jsonb_build_object('workspace', v_workspace, 'workspace_id', v_workspace_id, 'from', old.role, 'to', new.role,
      'invited_by', case tg_op when 'INSERT' then (select app.person_label(invited_by) from public.workspace_invitations
        where workspace_id = v_workspace_id and email = v_email and accepted_at is null and invited_by is not null limit 1) end)));
  return null;
end $$;

-- Where a request came from, as the host saw it: what the caller wrote there itself stands further ahead.
create or replace function app.caller_address() returns text language sql stable set search_path = '' as $$
  select coalesce(h ->> 'cf-connecting-ip', nullif(trim(regexp_replace(h ->> 'x-forwarded-for', '.*,', '')), ''))
  from (values (nullif(current_setting('request.headers', true), '')::jsonb)) r (h)
$$;

-- A million entries can't be counted while someone waits, so each quarter of an hour keeps its sums. All time zones
-- begin their days with one.
create or replace function app.count_audit() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.audit_counts as c (slot, user_id, count)
  select date_bin('15 minutes', created_at, 'epoch'), coalesce(user_id, '00000000-0000-0000-0000-000000000000'), count(*)
  from added group by 1, 2
  on conflict (slot, user_id) do update set count = c.count + excluded.count;
  return null;
end $$;

-- Entries and people for each of the last days, as a time zone has them.
create or replace function public.wardel_activity(p_days int, p_zone text)
returns table (day date, events bigint, people bigint) language plpgsql stable security definer set search_path = '' as $$
declare v_today constant date := (now() at time zone p_zone)::date;
begin
  perform app.require_super_admin();
  return query
    with counted as (
      select (slot at time zone p_zone)::date as on_day, sum(count) as events,
        count(distinct user_id) filter (where user_id <> '00000000-0000-0000-0000-000000000000') as people
      from app.audit_counts where slot >= (v_today - least(p_days, 366))::timestamp at time zone p_zone group by 1
    )
    select d::date, coalesce(c.events, 0)::bigint, coalesce(c.people, 0)
    from generate_series(v_today - least(p_days, 366) + 1, v_today, interval '1 day') d
    left join counted c on c.on_day = d::date order by 1;
end $$;
select app.offer('public.wardel_activity(int,text)', 'authenticated');

create or replace function app.require_super_admin() returns void language plpgsql stable security definer set search_path = '' as $$
begin
  if not public.is_super_admin() then
    raise exception 'Only super administrators can do this.' using errcode = '42501';
  end if;
end $$;
