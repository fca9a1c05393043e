-- What colleagues could still do to an organisation's goals, invitations and files.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.organization_event(p_activity_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('type', a.activity_type, 'metadata', a.metadata, 'organizationId', o.id, 'organization', o.name,
    'actor', app.person_label(a.actor_id), 'email', (select email from auth.users where id = a.target_id))
  from public.organization_activity a join public.organizations o on o.id = a.organization_id where a.id = p_activity_id
$$;

select app.offer('public.organization_event(uuid)', 'service_role');

create or replace function app.my_goals() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.organization_goals
  where organization_id = any ((select app.my_organizations())::uuid[]) and (
    organization_id = any ((select app.my_organizations('org_admin'))::uuid[])
    or team_id = any ((select app.my_led_teams())::uuid[]) or owner_id = (select auth.uid()))
$$;

create or replace function app.complete_goal() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_parent public.organization_goals;
  v_manages boolean;
begin
  if new.parent_goal_id is not null then
    select * into v_parent from public.organization_goals where id = new.parent_goal_id;
    if v_parent.organization_id is distinct from new.organization_id or v_parent.goal_type <> 'objective' then
      raise exception 'A key result belongs to an objective of its organization.' using errcode = '23514';
    end if;
    if tg_op = 'UPDATE' and old.parent_goal_id is null and exists (select from public.organization_goals where parent_goal_id = new.id) then
      raise exception 'An objective with key results can''t become one itself.' using errcode = '23514';
    end if;
    new.goal_type := 'key_result';
    -- Deeper down, the objective or the end of its cycle says so, and isn't written yet.
    if pg_trigger_depth() = 1 then new.cycle_id := v_parent.cycle_id; end if;
  else
    new.goal_type := 'objective';
    -- How far an objective is, its key results say.
    if tg_op = 'UPDATE' and pg_trigger_depth() = 1 and exists (select from public.organization_goals where parent_goal_id = new.id) then
      new.progress := old.progress;
    end if;
  end if;
  if new.progress > 0 and new.status = 'not_started' and (tg_op = 'INSERT' or old.progress = 0) then new.status := 'in_progress'; end if;
  if auth.uid() is null or pg_trigger_depth() > 1 then return new; end if;
  -- These tell of its latest check-in, and it has none yet.
  if tg_op = 'INSERT' then new.last_checkin_at := null; new.confidence := null; end if;

  v_manages := new.organization_id = any (app.my_organizations('org_admin'));
  if tg_op = 'UPDATE' and not v_manages and not coalesce(old.team_id = any (app.my_led_teams()), false)
    and (new.team_id, new.parent_goal_id, new.owner_id, new.cycle_id) is distinct from (old.team_id, old.parent_goal_id, old.owner_id, old.cycle_id)
  then
    raise exception 'Whom a goal belongs to is for its team''s lead or an admin to say.' using errcode = '42501';
  end if;
  if tg_op = 'UPDATE' and new.team_id is distinct from old.team_id and not v_manages and not coalesce(new.team_id = any (app.my_led_teams()), false) then
    raise exception 'You can give a goal only to a team that you lead.' using errcode = '42501';
  end if;
  -- A key result moves its objective, so that must be one's own to change, too.
  if new.parent_goal_id is not null and (tg_op = 'INSERT' or new.parent_goal_id is distinct from old.parent_goal_id)
    and not v_manages and not coalesce(v_parent.team_id = any (app.my_led_teams()), false)
  then
    raise exception 'This objective belongs to another team.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.follow_key_results() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Of two key results that move at the same moment, the second one must see the first.
  perform from public.organization_goals where id in (new.parent_goal_id, old.parent_goal_id) order by id for no key update;
  update public.organization_goals o set progress = k.progress
  from (
    select parent_goal_id, floor(avg(progress) + 0.5)::int as progress from public.organization_goals
    where parent_goal_id in (new.parent_goal_id, old.parent_goal_id) group by 1
  ) k where o.id = k.parent_goal_id and o.progress <> k.progress;
  return null;
end $$;

create or replace function app.follow_objective() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.organization_goals set cycle_id = new.cycle_id where parent_goal_id = new.id and cycle_id is distinct from new.cycle_id;
  return null;
end $$;

create or replace function app.org_letter(p_invitation public.organization_invitations) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'id', p_invitation.id, 'email', p_invitation.email, 'role', p_invitation.role,
    'organization', o.name,
    'inviter', (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = auth.uid()),
    -- The way into the workspace, for someone who isn't there yet. Whoever holds it can come in as them, with the role
    -- that they were given there, so it is for the workspace's admins alone to hand over.
    'token', (select token from public.workspace_invitations
      where workspace_id = o.workspace_id and email = p_invitation.email and accepted_at is null and expires_at > now()
        and workspace_id = any (app.my_workspaces('admin'))))
  from public.organizations o where o.id = p_invitation.organization_id
$$;

create or replace function app.my_organizations(p_least text default 'member') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from (
    select organization_id as id from public.organization_roles
    where user_id = auth.uid() and app.org_rank(role) >= app.org_rank(p_least)
      -- Whoever is only a guest of the workspace by now has no place in it.
      and workspace_id = any (app.my_workspaces())
    union
    select id from public.organizations where workspace_id = any (app.my_workspaces('admin'))
  ) o
$$;

create or replace function app.my_led_teams() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(t.id), '{}') from public.organization_teams t
  where t.organization_id = any ((select app.my_organizations('org_admin'))::uuid[])
    or t.organization_id = any ((select app.my_organizations('team_lead'))::uuid[])
      and exists (select from public.team_members where team_id = t.id and user_id = auth.uid())
$$;

create or replace function public.note_upload(p_user_id uuid, p_path text, p_size bigint, p_type text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_rules constant jsonb := (select value from public.app_settings where key = 'storage_settings');
  v_most constant int := app.whole(v_rules ->> 'maxUploadSizeMB');
  v_quota constant int := app.whole(v_rules ->> 'userQuotaMB');
begin
  if v_rules is not null and p_size is null then
    raise exception 'Reload the page: it doesn''t say how large this file is.' using errcode = 'PT422';
  end if;
  if p_size > v_most::bigint * 1048576 then
    raise exception 'This file is too large: % MB at most.', v_most using errcode = 'PT413', detail = 'too_large';
  end if;
  if not app.is_allowed_type(coalesce(v_rules ->> 'allowedTypes', ''), p_path, p_type) then
    raise exception 'Files of this kind can''t be stored here. Allowed are: %', v_rules ->> 'allowedTypes'
      using errcode = 'PT415', detail = 'unsupported_file';
  end if;
  if v_quota is not null then
    perform pg_advisory_xact_lock(hashtextextended('uploads ' || p_user_id, 0));
    if p_size + (
      select coalesce(sum(size), 0) from public.stored_uploads u
      where user_id = p_user_id and path <> p_path
        -- An upload that broke off takes up no room.
        and (created_at > now() - interval '1 hour' or not app.has_own_store()
          or exists (select from storage.objects o where o.name = u.path and o.bucket_id like 'orvane-%'))
    ) > v_quota::bigint * 1048576 then
      raise exception 'Your files take up all of the % MB that each person has.', v_quota using errcode = 'PT413', detail = 'quota_reached';
    end if;
  end if;
  insert into public.stored_uploads as u (path, user_id, size) values (p_path, p_user_id, coalesce(p_size, 0))
  -- A stored file is never replaced: asked for again, its place makes it no smaller, and nobody else's.
  on conflict (path) do update set user_id = coalesce(u.user_id, excluded.user_id), size = greatest(u.size, excluded.size), created_at = now();
end $$;

select app.offer('public.note_upload(uuid,text,bigint,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger follow_objective after update of cycle_id on public.organization_goals
  for each row when (old.cycle_id is distinct from new.cycle_id) execute function app.follow_objective();
-- Key results that stayed behind when their objective went to another cycle.
update public.organization_goals k set cycle_id = o.cycle_id from public.organization_goals o
where o.id = k.parent_goal_id and k.cycle_id is distinct from o.cycle_id;
