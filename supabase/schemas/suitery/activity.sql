-- Writes down what happened in an organisation. Of one that is being deleted there is no story left to keep, nor of
-- an account that is.
create or replace function app.log_organization(
  p_organization_id uuid, p_type text, p_target_id uuid default null, p_metadata jsonb default '{}', p_actor_id uuid default auth.uid()
) returns void language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.organization_activity (organization_id, activity_type, actor_id, target_id, metadata)
  select id, p_type, p_actor_id, p_target_id, p_metadata from public.organizations
  where id = p_organization_id and (p_target_id is null or exists (select from auth.users where id = p_target_id))
  returning id into v_id;
  -- People hear by mail what others have done with their place.
  if v_id is not null and p_target_id <> auth.uid() and not app.is_quiet()
    and p_type in ('role_changed', 'member_removed', 'team_member_added', 'team_member_removed')
  then
    perform public.schedule_work('organization-event', jsonb_build_object('activityId', v_id));
  end if;
end $$;

create or replace function app.follow_organization() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_organization(new.id, case tg_op when 'INSERT' then 'org_created' else 'org_updated' end);
  return null;
end $$;

create or replace function app.follow_organization_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' then
    perform app.log_organization(new.organization_id, 'role_changed', new.user_id, jsonb_build_object('old_role', old.role, 'new_role', new.role));
  elsif tg_op = 'DELETE' then
    perform app.log_organization(old.organization_id, 'member_removed', old.user_id);
  -- The first admin came with the organisation.
  elsif exists (select from public.organization_roles where organization_id = new.organization_id and id <> new.id) then
    -- Whoever accepts an invitation was added by who had sent it.
    perform app.log_organization(new.organization_id, 'member_added', new.user_id, jsonb_build_object('role', new.role),
      case when new.user_id = auth.uid() then (
        select i.invited_by from public.organization_invitations i join auth.users u on lower(u.email) = i.email
        where i.organization_id = new.organization_id and u.id = new.user_id and i.status = 'accepted' order by i.created_at desc limit 1)
      else auth.uid() end);
  end if;
  return null;
end $$;

create or replace function app.follow_team() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_organization(coalesce(new.organization_id, old.organization_id),
    case tg_op when 'INSERT' then 'team_created' when 'UPDATE' then 'team_updated' else 'team_deleted' end,
    null, jsonb_build_object('team_name', coalesce(new.name, old.name)));
  return null;
end $$;

create or replace function app.follow_team_member() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_organization_id constant uuid := coalesce(new.organization_id, old.organization_id);
  v_user_id constant uuid := coalesce(new.user_id, old.user_id);
  v_team constant text := (select name from public.organization_teams where id = coalesce(new.team_id, old.team_id));
begin
  -- With a team that is deleted, or a member who is removed, the larger entry says it all.
  if v_team is not null and exists (
    select from public.organization_roles where organization_id = v_organization_id and user_id = v_user_id
  ) then
    perform app.log_organization(v_organization_id, case tg_op when 'INSERT' then 'team_member_added' else 'team_member_removed' end,
      v_user_id, jsonb_build_object('team_name', v_team));
  end if;
  return null;
end $$;

-- What a letter says of an entry, as it stands in the database.
create or replace function public.organization_event(p_activity_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('type', a.activity_type, 'metadata', a.metadata, 'organizationId', o.id, 'organization', o.name,
    'actor', app.person_label(a.actor_id), 'email', (select email from auth.users where id = a.target_id))
  from public.organization_activity a join public.organizations o on o.id = a.organization_id where a.id = p_activity_id
$$;
select app.offer('public.organization_event(uuid)', 'service_role');
