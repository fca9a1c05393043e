-- What a team lead, an admin who was removed, and a super administrator could still do to others unseen.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.keep_others_results() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is not null and pg_trigger_depth() = 1 and not old.organization_id = any (app.my_organizations('org_admin'))
    and exists (
      select from public.organization_goals
      where parent_goal_id = old.id and not coalesce(team_id = any (app.my_led_teams()), false))
  then
    raise exception 'Some key results of this objective belong to others. An admin can delete it.' using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.follow_key_results() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  if tg_op = 'INSERT' then
    v_ids := array(select distinct parent_goal_id from added where parent_goal_id is not null);
  elsif tg_op = 'DELETE' then
    v_ids := array(select distinct parent_goal_id from gone where parent_goal_id is not null);
  else
    v_ids := array(
      select distinct p from added a join gone g using (id), unnest(array[a.parent_goal_id, g.parent_goal_id]) p
      where p is not null and (a.progress, a.parent_goal_id) is distinct from (g.progress, g.parent_goal_id));
  end if;
  if v_ids = '{}' then return null; end if;
  -- Of two key results that move at the same moment, the second one must see the first.
  perform from public.organization_goals where id = any (v_ids) order by id for no key update;
  update public.organization_goals o set progress = k.progress
  from (
    select parent_goal_id, floor(avg(progress) + 0.5)::int as progress from public.organization_goals
    where parent_goal_id = any (v_ids) group by 1
  ) k where o.id = k.parent_goal_id and o.progress <> k.progress;
  return null;
end $$;

create or replace function app.open_workspace_to(p_workspace_id uuid, p_email text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_user_id constant uuid := (select id from auth.users where lower(email) = p_email);
begin
  if exists (
    select from public.workspace_members where workspace_id = p_workspace_id and user_id = v_user_id and role <> 'guest'
  ) or exists (
    select from public.workspace_invitations
    where workspace_id = p_workspace_id and email = p_email and accepted_at is null and expires_at > now() and role <> 'guest'
  ) then return; end if;
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception '% isn''t in this workspace yet. One of its admins can invite them there first.', p_email using errcode = 'PT422';
  end if;
  if exists (select from public.workspace_members where workspace_id = p_workspace_id and user_id = v_user_id) then
    raise exception '% is only a guest of this workspace. Give them a role in it first.', p_email using errcode = 'PT422';
  end if;
  perform public.invite_to_workspace(p_workspace_id, p_email, 'viewer', 'suitery');
end $$;

create or replace function public.invite_to_organization(p_organization_id uuid, p_email text, p_role text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_user_id constant uuid := (select id from auth.users where lower(email) = v_email);
  v_workspace_id constant uuid := (select workspace_id from public.organizations where id = p_organization_id);
  v_invitation public.organization_invitations;
begin
  perform app.require_org_admin(p_organization_id);
  if exists (select from public.organization_roles where organization_id = p_organization_id and user_id = v_user_id) then
    return jsonb_build_object('alreadyMember', true);
  end if;
  if exists (
    select from public.organization_invitations
    where organization_id = p_organization_id and email = v_email and status = 'pending' and expires_at > now()
  ) then return jsonb_build_object('pendingInvitation', true); end if;
  perform app.open_workspace_to(v_workspace_id, v_email);
  insert into public.organization_invitations (organization_id, email, role, invited_by) values (p_organization_id, v_email, p_role, auth.uid())
  on conflict (organization_id, email) where status = 'pending' do update
    set role = excluded.role, invited_by = excluded.invited_by, expires_at = excluded.expires_at, created_at = now()
  returning * into v_invitation;
  return app.org_letter(v_invitation);
end $$;

select app.offer('public.invite_to_organization(uuid,text,text)', 'authenticated');

create or replace function public.renew_organization_invitation(p_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_invitation public.organization_invitations;
begin
  update public.organization_invitations set expires_at = now() + interval '7 days'
  where id = p_id and status = 'pending' and organization_id = any (app.my_organizations('org_admin'))
  returning * into v_invitation;
  if not found then raise exception 'Invitation not found' using errcode = 'PT404'; end if;
  update public.workspace_invitations w set expires_at = now() + interval '7 days' from public.organizations o
  where o.id = v_invitation.organization_id and w.workspace_id = o.workspace_id and w.email = v_invitation.email
    and w.accepted_at is null and o.workspace_id = any (app.my_workspaces('admin'));
  -- Their way into the workspace may have been withdrawn meanwhile, and without it the letter would lead nowhere.
  perform app.open_workspace_to(
    (select workspace_id from public.organizations where id = v_invitation.organization_id), v_invitation.email);
  return app.org_letter(v_invitation);
end $$;

select app.offer('public.renew_organization_invitation(uuid)', 'authenticated');

create or replace function app.end_organization_invitations() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  -- None where it was the workspace: then all of its organisations count.
  v_organization_id constant uuid := to_jsonb(old) ->> 'organization_id';
  v_email constant text := (select lower(email) from auth.users where id = old.user_id);
begin
  if old.user_id = auth.uid() then return null; end if;
  delete from public.organization_invitations i using public.organizations o
  where o.id = i.organization_id and o.workspace_id = old.workspace_id and o.id = coalesce(v_organization_id, o.id)
    and i.status = 'pending' and (
      tg_op = 'DELETE' and i.email = v_email
      or i.invited_by = old.user_id and (tg_op = 'DELETE' or i.role <> 'member')
        -- Who looks after the one or the other may still invite.
        and not exists (select from public.organization_roles
          where organization_id = o.id and user_id = old.user_id and role = 'org_admin')
        and not exists (select from public.workspace_members
          where workspace_id = o.workspace_id and user_id = old.user_id and app.role_rank(role) >= app.role_rank('admin')));
  return null;
end $$;

create or replace function public.check_mail(p_to text, p_event text default null) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'refused', case
      -- Whoever may edit these settings could otherwise take over an account unseen.
      when p_event = 'password_set' then null
      when exists (
        select from jsonb_array_elements(app.list(app.mail_settings() -> 'notifEvents')) e
        where e ->> 'id' = p_event and e -> 'enabled' = 'false') then 'switched_off'
      when app.is_blocked(p_to) then 'blocked' end,
    'fromName', nullif(trim(app.mail_settings() ->> 'senderName'), ''),
    'replyTo', nullif(trim(app.mail_settings() ->> 'replyTo'), '')))
$$;

select app.offer('public.check_mail(text,text)', 'service_role');

create or replace function public.wardel_figures(p_zone text) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone p_zone)::date;
begin
  perform app.require_super_admin();
  return jsonb_build_object(
    'totalUsers', (select count(*) from public.profiles),
    'totalPages', (select count(*) from public.pages where deleted_at is null),
    'totalWorkspaces', (select count(*) from public.workspaces),
    'totalDocuments', (select count(*) from public.scrivana_documents),
    'totalSheets', (select count(*) from public.databases d join public.pages p on p.id = d.page_id where p.deleted_at is null),
    -- Until there is a calendar.
    'totalBookings', 0,
    'signUps', (
      select jsonb_agg(jsonb_build_object('day', d::date, 'count', coalesce(p.count, 0)) order by d)
      from generate_series(v_today - 6, v_today, interval '1 day') d
      left join (
        select (created_at at time zone p_zone)::date as day, count(*) from public.profiles
        where created_at > now() - interval '8 days' group by 1
      ) p on p.day = d::date),
    'recentUsers', (
      select coalesce(jsonb_agg(to_jsonb(p)), '[]') from (
        select user_id, display_name, avatar_url, created_at from public.profiles order by created_at desc, user_id limit 10
      ) p)
  );
end $$;

select app.offer('public.wardel_figures(text)', 'authenticated');

create or replace function public.save_app_setting(p_key text, p_proposal jsonb, p_change jsonb) returns void
language sql set search_path = '' as $$
  insert into public.app_settings as s (key, value) values (p_key, p_proposal || p_change)
  on conflict (key) do update set updated_at = now(), updated_by = auth.uid(),
    -- A file that was restored may hold anything; what can't take the change makes room for the proposal.
    value = case when jsonb_typeof(s.value) = 'object' then s.value else p_proposal end || p_change
$$;

select app.offer('public.save_app_setting(text,jsonb,jsonb)', 'authenticated');

create or replace function public.switch_plugin(p_id text, p_is_on boolean) returns void
language sql set search_path = '' as $$
  insert into public.app_settings as s (key, value)
  values ('disabled_plugins', jsonb_build_object('ids', case when p_is_on then '[]' else jsonb_build_array(p_id) end))
  on conflict (key) do update set updated_at = now(), updated_by = auth.uid(), value = jsonb_build_object('ids',
    case when jsonb_typeof(s.value -> 'ids') = 'array' then (s.value -> 'ids') - p_id else '[]' end || (excluded.value -> 'ids'))
$$;

select app.offer('public.switch_plugin(text,boolean)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger keep_others_results before delete on public.organization_goals
  for each row execute function app.keep_others_results();
create trigger end_invitations after delete or update of role on public.organization_roles
  for each row execute function app.end_organization_invitations();
create trigger end_organization_invitations after delete or update of role on public.workspace_members
  for each row execute function app.end_organization_invitations();

revoke update on public.admin_feature_flags from authenticated;
grant update (enabled) on public.admin_feature_flags to authenticated;

drop trigger follow_key_results on public.organization_goals;
create trigger follow_new_results after insert on public.organization_goals referencing new table as added
  for each statement execute function app.follow_key_results();
create trigger follow_changed_results after update on public.organization_goals referencing old table as gone new table as added
  for each statement execute function app.follow_key_results();
create trigger follow_lost_results after delete on public.organization_goals referencing old table as gone
  for each statement execute function app.follow_key_results();

-- Days and numbers that no page can draw: one of them would close the list to everybody.
select app.keep_days_of_our_time(t) from unnest(array['organization_goals', 'organization_goal_cycles']::regclass[]) t;
select app.keep_amounts_finite('public.organization_goals');
alter table public.organization_announcements add constraint moments_of_our_time
  check (least(published_at, expires_at) >= '1900-01-01' and greatest(published_at, expires_at) < '3000-01-01') not valid;
alter table public.organization_goal_checkins add constraint known_confidence
  check (confidence in ('confident', 'on_track', 'at_risk', 'off_track')) not valid;
