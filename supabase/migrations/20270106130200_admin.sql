-- ---------------------------------------------------------------- the console

create table public.admin_audit_log (
  id uuid primary key default gen_random_uuid(),
  user_id uuid references auth.users (id) on delete set null,
  event_type text not null,
  entity_type text,
  entity_id text,
  metadata jsonb,
  ip_address text,
  created_at timestamptz not null default now()
);
create index on public.admin_audit_log (created_at desc, id desc);
create index on public.admin_audit_log (event_type, created_at desc, id desc);
create index on public.admin_audit_log (user_id, created_at desc, id desc);
select app.lock_table('public.admin_audit_log');
select app.only_read('public.admin_audit_log');
create policy read on public.admin_audit_log for select to authenticated using ((select public.is_super_admin()));

create table app.audit_counts (
  slot timestamptz not null,
  user_id uuid not null,
  count bigint not null,
  primary key (slot, user_id)
);

create table public.admin_feature_flags (
  id uuid primary key default gen_random_uuid(),
  key text not null unique,
  enabled boolean not null default false,
  updated_by uuid references auth.users (id) on delete set null,
  updated_at timestamptz not null default now()
);
select app.touches('public.admin_feature_flags');
select app.lock_table('public.admin_feature_flags');
revoke insert, delete on public.admin_feature_flags from authenticated;
create policy read on public.admin_feature_flags for select to authenticated using ((select public.is_super_admin()));
create policy change on public.admin_feature_flags for update to authenticated using ((select public.is_super_admin()));
insert into public.admin_feature_flags (key) values ('maintenance_mode');

-- What became of the system's own letters.
create table public.admin_mail_log (
  id uuid primary key default gen_random_uuid(),
  event text,
  recipient text,
  subject text,
  status text not null check (status in ('delivered', 'bounced', 'failed', 'pending')),
  error text,
  created_at timestamptz not null default now()
);
create index on public.admin_mail_log (created_at desc, id desc);
select app.lock_table('public.admin_mail_log');
select app.only_read('public.admin_mail_log');
create policy read on public.admin_mail_log for select to authenticated using ((select public.is_super_admin()));

-- Whose file it is and how large, noted before it is stored.
create table public.stored_uploads (
  path text primary key,
  user_id uuid references auth.users (id) on delete set null,
  size bigint not null check (size >= 0),
  created_at timestamptz not null default now()
);
create index on public.stored_uploads (user_id);
select app.protect_personal('public.stored_uploads');
select app.only_read('public.stored_uploads');

-- Keys are written here and read by the backend alone.
create table app.ai_services (
  id text primary key,
  kind text not null,
  position int not null,
  settings jsonb not null,
  secrets jsonb not null default '{}'
);

drop policy read_public on public.app_settings;
create policy read_public on public.app_settings for select to anon, authenticated
  using (key in ('registration', 'app_order', 'learn-certificate-config', 'disabled_plugins'));

-- ---------------------------------------------------------------- organisations

create table public.organizations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text check (length(description) <= 2000),
  icon text check (length(icon) <= 100),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.organizations (workspace_id);
select app.touches('public.organizations');

create table public.organization_roles (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null,
  workspace_id uuid not null,
  user_id uuid not null,
  role text not null default 'member' check (role in ('org_admin', 'team_lead', 'member')),
  created_at timestamptz not null default now(),
  unique (organization_id, user_id),
  foreign key (organization_id, workspace_id) references public.organizations (id, workspace_id) on delete cascade,
  -- Whoever leaves the workspace leaves its organisations.
  foreign key (workspace_id, user_id) references public.workspace_members (workspace_id, user_id) on delete cascade
);
create index on public.organization_roles (user_id);
create index on public.organization_roles (workspace_id, user_id);

create table public.organization_teams (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text check (length(description) <= 2000),
  icon text check (length(icon) <= 20),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, organization_id)
);
create index on public.organization_teams (organization_id);
select app.touches('public.organization_teams');

create table public.team_members (
  team_id uuid not null,
  organization_id uuid not null,
  user_id uuid not null,
  role text not null default 'member' check (length(role) <= 50),
  created_at timestamptz not null default now(),
  primary key (team_id, user_id),
  foreign key (team_id, organization_id) references public.organization_teams (id, organization_id) on delete cascade,
  foreign key (organization_id, user_id) references public.organization_roles (organization_id, user_id) on delete cascade
);
create index on public.team_members (organization_id, user_id);

create table public.organization_invitations (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations (id) on delete cascade,
  email text not null check (email = lower(trim(email)) and email like '%_@_%'),
  role text not null check (role in ('org_admin', 'team_lead', 'member')),
  invited_by uuid references auth.users (id) on delete set null,
  status text not null default 'pending' check (status in ('pending', 'accepted', 'declined')),
  expires_at timestamptz not null default now() + interval '7 days',
  created_at timestamptz not null default now()
);
create unique index one_open_org_invitation on public.organization_invitations (organization_id, email) where status = 'pending';

create table public.organization_activity (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations (id) on delete cascade,
  activity_type text not null,
  actor_id uuid references auth.users (id) on delete set null,
  target_id uuid references auth.users (id) on delete set null,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.organization_activity (organization_id, created_at desc, id desc);

create table public.organization_announcements (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  content text not null check (trim(content) <> '' and length(content) <= 20000),
  priority text not null default 'normal' check (priority in ('low', 'normal', 'high', 'critical')),
  pinned boolean not null default false,
  -- None while it is a draft.
  published_at timestamptz,
  expires_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.organization_announcements (organization_id, created_at desc);
create index on public.organization_announcements (created_at desc);

create table public.announcement_reads (
  announcement_id uuid not null references public.organization_announcements (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  read_at timestamptz not null default now(),
  primary key (announcement_id, user_id)
);
create index on public.announcement_reads (user_id);

-- ---------------------------------------------------------------- goals

create table public.organization_goal_cycles (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  cycle_type text not null default 'quarterly' check (cycle_type in ('monthly', 'quarterly', 'half_year', 'yearly', 'custom')),
  start_date date not null,
  end_date date not null,
  status text not null default 'planning' check (status in ('planning', 'active', 'completed')),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  check (end_date >= start_date),
  unique (id, organization_id)
);
create index on public.organization_goal_cycles (organization_id, start_date desc);

create table public.organization_goal_templates (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text,
  category text not null default 'general',
  icon text not null default '🎯',
  template_data jsonb not null default '{}' check (jsonb_typeof(template_data) = 'object'),
  is_system boolean not null default false,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.organization_goal_templates (organization_id);

create table public.organization_goals (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations (id) on delete cascade,
  cycle_id uuid,
  parent_goal_id uuid,
  goal_type text not null default 'objective' check (goal_type in ('objective', 'key_result')),
  title text not null check (trim(title) <> '' and length(title) <= 500),
  description text check (length(description) <= 20000),
  status text not null default 'not_started' check (status in ('not_started', 'in_progress', 'at_risk', 'completed', 'cancelled')),
  progress int not null default 0 check (progress between 0 and 100),
  target_value numeric,
  current_value numeric,
  unit text check (length(unit) <= 50),
  owner_id uuid,
  team_id uuid,
  due_date date,
  -- As the latest check-in has it.
  last_checkin_at timestamptz,
  confidence text,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, organization_id),
  foreign key (cycle_id, organization_id) references public.organization_goal_cycles (id, organization_id) on delete set null (cycle_id),
  foreign key (parent_goal_id, organization_id) references public.organization_goals (id, organization_id) on delete cascade,
  foreign key (team_id, organization_id) references public.organization_teams (id, organization_id) on delete set null (team_id),
  foreign key (organization_id, owner_id) references public.organization_roles (organization_id, user_id) on delete set null (owner_id)
);
create index on public.organization_goals (organization_id, created_at);
create index on public.organization_goals (parent_goal_id);
create index on public.organization_goals (cycle_id);
create index on public.organization_goals (team_id);
create index on public.organization_goals (organization_id, owner_id);
select app.touches('public.organization_goals');

create table public.organization_goal_dependencies (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null,
  source_goal_id uuid not null,
  target_goal_id uuid not null,
  dependency_type text not null default 'blocks' check (length(dependency_type) <= 50),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  check (source_goal_id <> target_goal_id),
  unique (source_goal_id, target_goal_id),
  foreign key (source_goal_id, organization_id) references public.organization_goals (id, organization_id) on delete cascade,
  foreign key (target_goal_id, organization_id) references public.organization_goals (id, organization_id) on delete cascade
);
create index on public.organization_goal_dependencies (organization_id);
create index on public.organization_goal_dependencies (target_goal_id);

create table public.organization_goal_checkins (
  id uuid primary key default gen_random_uuid(),
  goal_id uuid not null references public.organization_goals (id) on delete cascade,
  organization_id uuid not null references public.organizations (id) on delete cascade,
  user_id uuid references auth.users (id) on delete set null,
  progress_snapshot int not null check (progress_snapshot between 0 and 100),
  confidence text not null default 'on_track' check (length(confidence) <= 50),
  note text check (length(note) <= 20000),
  blockers text check (length(blockers) <= 20000),
  next_steps text check (length(next_steps) <= 20000),
  created_at timestamptz not null default now()
);
create index on public.organization_goal_checkins (goal_id, created_at desc);
create index on public.organization_goal_checkins (organization_id, created_at desc);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.claim_letters(p_most int, p_per_hour int default null, p_known uuid[] default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever sent these disappeared. The server may have them, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  p_per_hour := least(p_per_hour, app.whole(app.mail_settings() ->> 'rateLimitPerHour'));
  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from public.mail_letters l join public.mailings m on m.id = l.mailing_id
  where l.status = 'waiting' and l.due_at <= now() and m.status = 'active';
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' and app.room_today(m) > 0 order by m.served_at limit 1;
    if found then
      begin
        execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
          into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, app.room_today(v_mailing));
      exception when others then
        -- One app's fault must not keep everybody's mail waiting.
        raise warning 'The mailing % was stopped: %', v_mailing.id, sqlerrm;
        update public.mailings set status = 'paused' where id = v_mailing.id;
      end;
      update public.mailings set has_more = v_mailing.has_more, served_at = clock_timestamp() where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  perform public.note_letters(gone) from (
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) as gone
    from public.mail_letters l join public.mailings m on m.id = l.mailing_id
    where l.status = 'waiting' and l.due_at <= now()
      and (m.can_leave and app.is_suppressed(m.workspace_id, l.email) or app.is_blocked(l.email))
  ) l where gone is not null;

  with next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, app.room_today(m) as room_today
    from public.mail_letters l join public.mailings m on m.id = l.mailing_id
    where l.status = 'waiting' and l.due_at <= now() and m.status = 'active'
  ), chosen as (
    select id from next
    where not can_leave or (place <= v_room_for_many and place_today <= room_today)
    order by can_leave, place limit greatest(least(p_most, v_room), 0)
  ), claimed as (
    update public.mail_letters l
    set status = 'sending', attempts = attempts + 1, due_at = now() + interval '3 minutes'
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark
  ), counted as (
    insert into app.mail_counts as c (key, since, count)
    select 'server', v_hour, count(*) from claimed having count(*) > 0
    union all
    select app.domain_key(m), date_trunc('day', now(), 'UTC'), count(*)
    from claimed join public.mailings m on m.id = mailing_id where m.from_email is not null group by 1
    on conflict (key, since) do update set count = c.count + excluded.count
  )
  select jsonb_agg(to_jsonb(claimed)) into v_letters from claimed;

  if v_letters is not null then
    -- Should this runner disappear, another one goes on.
    perform public.wake_mail(now() + interval '1 minute');
    return jsonb_build_object('letters', v_letters, 'mailings', (
      select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('is_proven', exists (
        select from public.mail_senders s
        where s.workspace_id = m.workspace_id and s.proven_at is not null
          and s.address in (lower(m.from_email), split_part(lower(m.from_email), '@', 2))
      ))), '[]')
      from public.mailings m
      where m.id <> all (p_known) and m.id in (select (l ->> 'mailing_id')::uuid from jsonb_array_elements(v_letters) l)
    ));
  end if;
  delete from app.mail_counts where since < now() - interval '2 days';
  return jsonb_build_object('letters', '[]'::jsonb, 'mailings', '[]'::jsonb, 'next', (
    select min(at) from (
      select greatest(l.due_at, now() + interval '1 minute') as at
      from public.mail_letters l join public.mailings m on m.id = l.mailing_id
      where l.status = 'sending' or l.status = 'waiting' and m.status = 'active'
      union all
      -- An app may look through many before it finds the next one who is meant.
      select case when v_room_for_many > 0 and app.room_today(m) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[])', 'service_role');

create or replace function app.log_organization(p_organization_id uuid, p_type text, p_target_id uuid default null, p_metadata jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.organization_activity (organization_id, activity_type, actor_id, target_id, metadata)
  select id, p_type, auth.uid(), p_target_id, p_metadata from public.organizations
  where id = p_organization_id and (p_target_id is null or exists (select from auth.users where id = p_target_id))
  returning id into v_id;
  -- People hear by mail what others have done with their place.
  if v_id is not null and p_target_id <> auth.uid() and coalesce(current_setting('app.quiet', true), '') <> 'yes'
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
    perform app.log_organization(new.organization_id, 'member_added', new.user_id, jsonb_build_object('role', new.role));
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

create or replace function public.organization_event(p_activity_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('type', a.activity_type, 'metadata', a.metadata, 'organization', o.name,
    'actor', app.person_label(a.actor_id), 'email', (select email from auth.users where id = a.target_id))
  from public.organization_activity a join public.organizations o on o.id = a.organization_id where a.id = p_activity_id
$$;

select app.offer('public.organization_event(uuid)', 'service_role');

create or replace function app.my_goals() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.organization_goals
  where organization_id = any (app.my_organizations('org_admin')) or team_id = any (app.my_led_teams())
    or owner_id = auth.uid() and organization_id = any (app.my_organizations())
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
    new.goal_type := 'key_result';
    new.cycle_id := v_parent.cycle_id;
  else
    new.goal_type := 'objective';
  end if;
  if new.progress > 0 and new.status = 'not_started' and (tg_op = 'INSERT' or old.progress = 0) then new.status := 'in_progress'; end if;
  if auth.uid() is null or pg_trigger_depth() > 1 then return new; end if;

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
  update public.organization_goals o set progress = k.progress
  from (
    select parent_goal_id, floor(avg(progress) + 0.5)::int as progress from public.organization_goals
    where parent_goal_id in (new.parent_goal_id, old.parent_goal_id) group by 1
  ) k where o.id = k.parent_goal_id and o.progress <> k.progress;
  return null;
end $$;

create or replace function app.follow_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.organization_goals g set last_checkin_at = new.created_at, confidence = new.confidence,
    progress = case when exists (select from public.organization_goals k where k.parent_goal_id = g.id) then g.progress else new.progress_snapshot end
  where g.id = new.goal_id;
  return null;
end $$;

create or replace function app.complete_checkin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.organization_id := (select organization_id from public.organization_goals where id = new.goal_id);
  new.user_id := coalesce(auth.uid(), new.user_id);
  new.created_at := now();
  -- The progress of an objective with key results is theirs.
  new.progress_snapshot := coalesce(
    (select progress from public.organization_goals g where g.id = new.goal_id
      and exists (select from public.organization_goals k where k.parent_goal_id = g.id)),
    new.progress_snapshot);
  return new;
end $$;

create or replace function app.seed_goal_templates(p_organization_id uuid) returns void language sql security definer set search_path = '' as $$
  insert into public.organization_goal_templates (organization_id, name, description, category, icon, template_data, is_system, created_by)
  select p_organization_id, name, description, category, icon,
    jsonb_build_object('objective_title', title, 'objective_description', about, 'key_results', key_results::jsonb), true, auth.uid()
  from (values
    ('Revenue growth', 'Grow recurring revenue from new and existing customers', 'growth', '📈', 'Grow recurring revenue',
      'More customers who stay longer and need more of what we do.',
      '["Win 20 new customers", "Keep 95% of last quarter''s revenue", "Raise the average contract by 10%"]'),
    ('Customer satisfaction', 'Answer faster and solve more at the first try', 'customers', '💬', 'Make customers glad they called',
      'Every question gets a good answer, and soon.',
      '["Answer within 4 hours", "Solve 80% at first contact", "Reach a satisfaction of 4.5 of 5"]'),
    ('Product launch', 'Bring something new to its first users', 'product', '🚀', 'Launch the new product',
      'From the first prototype to people who use it every week.',
      '["Test with 10 customers", "Close all blocking faults", "100 weekly users a month after launch"]'),
    ('Quality', 'Fewer faults, found earlier', 'product', '🛡️', 'Ship work that holds',
      'What we deliver does what it says, also under load.',
      '["Halve the faults that customers report", "Mend urgent ones within a day", "Look back on every outage within a week"]'),
    ('Hiring', 'Find the right people and help them start well', 'people', '🤝', 'Build the team that we need',
      'Open places are filled with people who stay.',
      '["Fill 5 open positions", "First offer within 30 days", "Every newcomer has a plan for 90 days"]'),
    ('Team health', 'Work that people can keep up', 'people', '🌱', 'Keep the team healthy',
      'Time for deep work, clear priorities, and rest.',
      '["Every member has a talk each month", "No more than 10% overtime", "Raise the pulse survey to 8 of 10"]'),
    ('Cost control', 'Know what things cost and spend on what counts', 'operations', '⚖️', 'Spend on what counts',
      'Costs grow more slowly than revenue.',
      '["Review all subscriptions", "Cut unused services by 20%", "Every team knows its budget"]')
  ) as t (name, description, category, icon, title, about, key_results)
$$;

create or replace function public.goal_checkin_counts(p_organization_id uuid) returns table (user_id uuid, count bigint)
language sql stable set search_path = '' as $$
  select c.user_id, count(*) from public.organization_goal_checkins c
  where c.organization_id = p_organization_id and c.user_id is not null group by 1
$$;

select app.offer('public.goal_checkin_counts(uuid)', 'authenticated');

create or replace function app.org_letter(p_invitation public.organization_invitations) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'id', p_invitation.id, 'email', p_invitation.email, 'role', p_invitation.role,
    'organization', o.name,
    'inviter', (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = auth.uid()),
    -- The way into the workspace, for someone who isn't there yet.
    'token', (select token from public.workspace_invitations
      where workspace_id = o.workspace_id and email = p_invitation.email and accepted_at is null and expires_at > now()))
  from public.organizations o where o.id = p_invitation.organization_id
$$;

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
  if not exists (
    select from public.workspace_members where workspace_id = v_workspace_id and user_id = v_user_id and role <> 'guest'
  ) and not exists (
    select from public.workspace_invitations
    where workspace_id = v_workspace_id and email = v_email and accepted_at is null and expires_at > now() and role <> 'guest'
  ) then
    if not v_workspace_id = any (app.my_workspaces('admin')) then
      raise exception '% isn''t in this workspace yet. One of its admins can invite them there first.', v_email using errcode = 'PT422';
    end if;
    if exists (select from public.workspace_members where workspace_id = v_workspace_id and user_id = v_user_id) then
      raise exception '% is only a guest of this workspace. Give them a role in it first.', v_email using errcode = 'PT422';
    end if;
    perform public.invite_to_workspace(v_workspace_id, v_email, 'viewer', 'suitery');
  end if;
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
  return app.org_letter(v_invitation);
end $$;

select app.offer('public.renew_organization_invitation(uuid)', 'authenticated');

create or replace function public.my_organization_invitations(p_workspace_id uuid)
returns table (id uuid, organization text, icon text, role text, inviter text, expires_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select i.id, o.name, o.icon, i.role, app.person_label(i.invited_by), i.expires_at
  from public.organization_invitations i join public.organizations o on o.id = i.organization_id
  where o.workspace_id = p_workspace_id and p_workspace_id = any (app.my_workspaces())
    and i.status = 'pending' and i.expires_at > now()
    and i.email = (select lower(email) from auth.users where id = auth.uid())
  order by i.created_at
$$;

select app.offer('public.my_organization_invitations(uuid)', 'authenticated');

create or replace function public.answer_organization_invitation(p_id uuid, p_accept boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_invitation public.organization_invitations;
  v_workspace_id uuid;
begin
  select i.* into v_invitation from public.organization_invitations i
  where i.id = p_id and i.status = 'pending' and i.expires_at > now()
    and i.email = (select lower(email) from auth.users where id = auth.uid()) for update;
  if not found then raise exception 'This invitation was used, withdrawn, or has expired.' using errcode = 'PT404'; end if;
  select workspace_id into v_workspace_id from public.organizations where id = v_invitation.organization_id;
  if not v_workspace_id = any (app.my_workspaces()) then
    raise exception 'Join the workspace first.' using errcode = '42501';
  end if;
  update public.organization_invitations set status = case when p_accept then 'accepted' else 'declined' end where id = p_id;
  if p_accept then
    insert into public.organization_roles (organization_id, workspace_id, user_id, role)
    values (v_invitation.organization_id, v_workspace_id, auth.uid(), v_invitation.role) on conflict do nothing;
  end if;
end $$;

select app.offer('public.answer_organization_invitation(uuid,boolean)', 'authenticated');

create or replace function app.org_rank(p_role text) returns int language sql immutable set search_path = '' as $$
  select case p_role when 'org_admin' then 3 when 'team_lead' then 2 else 1 end
$$;

create or replace function app.my_organizations(p_least text default 'member') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from (
    select organization_id as id from public.organization_roles
    where user_id = auth.uid() and app.org_rank(role) >= app.org_rank(p_least)
    union
    select id from public.organizations where workspace_id = any (app.my_workspaces('admin'))
  ) o
$$;

create or replace function app.my_led_teams() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(t.id), '{}') from public.organization_teams t
  where t.organization_id = any (app.my_organizations('org_admin')) or exists (
    select from public.team_members m
    join public.organization_roles r on r.organization_id = m.organization_id and r.user_id = m.user_id
    where m.team_id = t.id and m.user_id = auth.uid() and r.role = 'team_lead')
$$;

create or replace function app.require_org_admin(p_organization_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_organization_id = any (app.my_organizations('org_admin')) then
    raise exception 'Only admins of this organization can do that.' using errcode = '42501';
  end if;
end $$;

create or replace function public.create_organization(
  p_workspace_id uuid, p_name text, p_description text default null, p_icon text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can set up an organization.' using errcode = '42501';
  end if;
  insert into public.organizations (workspace_id, name, description, icon, created_by)
  values (p_workspace_id, trim(p_name), nullif(trim(p_description), ''), nullif(trim(p_icon), ''), auth.uid()) returning id into v_id;
  insert into public.organization_roles (organization_id, workspace_id, user_id, role)
  values (v_id, p_workspace_id, auth.uid(), 'org_admin');
  perform app.seed_goal_templates(v_id);
  return v_id;
end $$;

select app.offer('public.create_organization(uuid,text,text,text)', 'authenticated');

create or replace function public.set_organization_roles(p_organization_id uuid, p_user_ids uuid[], p_role text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  perform app.require_org_admin(p_organization_id);
  perform set_config('app.quiet', case when cardinality(p_user_ids) > 1 then 'yes' else '' end, true);
  update public.organization_roles set role = p_role where organization_id = p_organization_id and user_id = any (p_user_ids);
  get diagnostics v_count = row_count;
  perform set_config('app.quiet', '', true);
  if v_count < cardinality(p_user_ids) then
    raise exception 'Someone here has left the organization meanwhile. Nothing was changed.' using errcode = 'PT409';
  end if;
  return v_count;
end $$;

select app.offer('public.set_organization_roles(uuid,uuid[],text)', 'authenticated');

create or replace function public.remove_organization_members(p_organization_id uuid, p_user_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_user_ids <> array[auth.uid()] then perform app.require_org_admin(p_organization_id); end if;
  delete from public.organization_roles where organization_id = p_organization_id and user_id = any (p_user_ids);
end $$;

select app.offer('public.remove_organization_members(uuid,uuid[])', 'authenticated');

create or replace function app.keep_org_admin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.role <> 'org_admin' or (tg_op = 'UPDATE' and new.role = 'org_admin') then return coalesce(new, old); end if;
  -- Whoever leaves the workspace leaves its organisations, and one that is deleted takes its members along.
  if tg_op = 'DELETE' and (
    not exists (select from public.organizations where id = old.organization_id)
    or not exists (select from public.workspace_members where workspace_id = old.workspace_id and user_id = old.user_id)
  ) then return old; end if;
  -- Two admins who remove each other at the same moment go one after the other.
  perform from public.organizations where id = old.organization_id for update;
  if not exists (
    select from public.organization_roles where organization_id = old.organization_id and role = 'org_admin' and id <> old.id
  ) then
    raise exception 'An organization needs at least one admin.' using errcode = '23514';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.protect_organization(p_table regclass, p_read text default 'member') returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated
    using (organization_id = any ((select app.my_organizations(%L))::uuid[]))', p_table, p_read);
end $$;

create or replace function app.let_admins_write(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create policy add on %s for insert to authenticated
    with check (organization_id = any ((select app.my_organizations(''org_admin''))::uuid[]))', p_table);
  execute format('create policy change on %s for update to authenticated
    using (organization_id = any ((select app.my_organizations(''org_admin''))::uuid[]))', p_table);
  execute format('create policy remove on %s for delete to authenticated
    using (organization_id = any ((select app.my_organizations(''org_admin''))::uuid[]))', p_table);
end $$;

create or replace function public.ai_services() returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'services', (select coalesce(jsonb_agg(settings || secrets || jsonb_build_object('id', id, 'kind', kind) order by position), '[]') from app.ai_services),
    'config', coalesce((select value from public.app_settings where key = 'ai_model_config'), '{}'))
$$;

select app.offer('public.ai_services()', 'service_role');

create or replace function public.save_ai_services(p_admin_id uuid, p_services jsonb, p_config jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_old app.ai_services;
begin
  for v in select s || jsonb_build_object('position', n) from jsonb_array_elements(p_services) with ordinality e (s, n) loop
    select * into v_old from app.ai_services where id = v ->> 'id';
    if v_old.secrets <> '{}' and coalesce(v -> 'settings' ->> 'endpoint', '') <> coalesce(v_old.settings ->> 'endpoint', '')
      and exists (select from jsonb_object_keys(v_old.secrets) k where not v -> 'secrets' ? k)
    then
      raise exception 'Enter the key of % again: it would be sent to another address.', coalesce(v -> 'settings' ->> 'name', v ->> 'id')
        using errcode = 'PT422';
    end if;
    insert into app.ai_services as s (id, kind, position, settings, secrets)
    values (v ->> 'id', v ->> 'kind', (v ->> 'position')::int, v -> 'settings', jsonb_strip_nulls(v -> 'secrets'))
    on conflict (id) do update set kind = excluded.kind, position = excluded.position, settings = excluded.settings,
      secrets = jsonb_strip_nulls(s.secrets || (v -> 'secrets'));
  end loop;
  delete from app.ai_services where id not in (select s ->> 'id' from jsonb_array_elements(p_services) s);
  insert into public.app_settings (key, value, updated_by) values ('ai_model_config', p_config, p_admin_id)
  on conflict (key) do update set value = excluded.value, updated_at = now(), updated_by = excluded.updated_by;
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id)
  values (p_admin_id, 'setting_updated', 'setting', 'ai_model_config');
end $$;

select app.offer('public.save_ai_services(uuid,jsonb,jsonb)', 'service_role');

create or replace function public.wardel_ai_usage(p_since timestamptz, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_step constant text := case when p_since > now() - interval '2 days' then 'hour' else 'day' end;
begin
  perform app.require_super_admin();
  return (
    with calls as materialized (
      select app_key, model, status, date_trunc(v_step, created_at at time zone p_zone) as slot,
        count(*) as calls, sum(input_tokens) as input_tokens, sum(output_tokens) as output_tokens, sum(cost_usd) as cost
      from public.ai_calls where created_at >= p_since group by 1, 2, 3, 4
    )
    select jsonb_build_object(
      'calls', coalesce(sum(calls), 0),
      'failed', coalesce(sum(calls) filter (where status = 'error'), 0),
      'inputTokens', coalesce(sum(input_tokens), 0),
      'outputTokens', coalesce(sum(output_tokens), 0),
      'cost', coalesce(sum(cost), 0),
      'people', (select count(distinct user_id) from public.ai_calls where created_at >= p_since),
      'waits', (select percentile_cont('{0.5,0.95}'::float[]) within group (order by latency_ms) from public.ai_calls where created_at >= p_since),
      'apps', (select coalesce(jsonb_agg(a), '[]') from (
        select app_key as name, sum(calls) as calls, sum(cost) as cost from calls group by 1 order by 2 desc) a),
      'models', (select coalesce(jsonb_agg(m), '[]') from (
        select model as name, sum(calls) as calls, sum(cost) as cost from calls group by 1 order by 2 desc) m),
      'times', (select coalesce(jsonb_agg(t), '[]') from (
        select to_char(slot, case v_step when 'hour' then 'HH24:MI' else 'YYYY-MM-DD' end) as name, sum(calls) as calls,
          coalesce(sum(calls) filter (where status = 'error'), 0) as failed, sum(cost) as cost
        from calls group by slot order by slot) t)
    ) from calls
  );
end $$;

select app.offer('public.wardel_ai_usage(timestamp with time zone,text)', 'authenticated');

create or replace function public.wardel_ai_calls(
  p_since timestamptz, p_before timestamptz default null, p_before_id uuid default null, p_size int default 100
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return (select coalesce(jsonb_agg(to_jsonb(c)), '[]') from (
    select id, created_at, app_key, model, status, input_tokens, output_tokens, total_tokens, latency_ms, is_streaming,
      user_id, http_status, error_message, cost_usd
    from public.ai_calls
    where created_at >= p_since and (p_before is null or (created_at, id) < (p_before, p_before_id))
    order by created_at desc, id desc limit least(p_size, 5000)
  ) c);
end $$;

select app.offer('public.wardel_ai_calls(timestamp with time zone,timestamp with time zone,uuid,int)', 'authenticated');

create or replace function public.wardel_announce(p_announcement jsonb, p_publish boolean) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_organization constant uuid := coalesce((p_announcement ->> 'organization_id')::uuid,
    (select id from public.organizations order by created_at, id limit 1));
  v_title constant text := trim(p_announcement ->> 'title');
  v_id uuid;
begin
  perform app.require_super_admin();
  if v_organization is null then raise exception 'No organization found' using errcode = 'PT404'; end if;
  insert into public.organization_announcements (organization_id, title, content, priority, pinned, published_at, expires_at, created_by)
  values (v_organization, v_title, trim(p_announcement ->> 'content'), coalesce(p_announcement ->> 'priority', 'normal'),
    coalesce((p_announcement ->> 'pinned')::boolean, false), case when p_publish then now() end,
    (p_announcement ->> 'expires_at')::timestamptz, auth.uid())
  returning id into v_id;
  perform app.log_admin(case when p_publish then 'announcement_published' else 'announcement_drafted' end,
    'announcement', null, jsonb_build_object('title', v_title));
  return v_id;
end $$;

select app.offer('public.wardel_announce(jsonb,boolean)', 'authenticated');

create or replace function public.announcement_read_counts(p_ids uuid[]) returns table (announcement_id uuid, reads bigint)
language sql stable security definer set search_path = '' as $$
  select r.announcement_id, count(*) from public.announcement_reads r
  join public.organization_announcements a on a.id = r.announcement_id
  where r.announcement_id = any (p_ids)
    and (public.is_super_admin() or a.organization_id = any (app.my_organizations('org_admin')))
  group by 1
$$;

select app.offer('public.announcement_read_counts(uuid[])', 'authenticated');

create or replace function app.log_admin(
  p_event text, p_entity_type text default null, p_entity_id text default null, p_metadata jsonb default null
) returns void language sql security definer set search_path = '' as $$
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id, metadata, ip_address)
  values (auth.uid(), p_event, p_entity_type, p_entity_id, p_metadata,
    nullif(trim(split_part(nullif(current_setting('request.headers', true), '')::jsonb ->> 'x-forwarded-for', ',', 1)), ''))
$$;

create or replace function app.count_audit() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.audit_counts as c (slot, user_id, count)
  select date_bin('15 minutes', created_at, 'epoch'), coalesce(user_id, '00000000-0000-0000-0000-000000000000'), count(*)
  from added group by 1, 2
  on conflict (slot, user_id) do update set count = c.count + excluded.count;
  return null;
end $$;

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

create or replace function app.file_area(p_bucket text, p_folder text) returns text language sql immutable set search_path = '' as $$
  select case when p_bucket not like 'orvane-%' then p_bucket else coalesce(
    jsonb_build_object('editor', 'block-images', 'jotwell', 'block-images', 'glyphen', 'custom-icons', 'deckora', 'deckora-images',
      'sharewick', 'sharewick-documents', 'postara', 'postara-attachments') ->> p_folder,
    nullif(p_folder, ''), p_bucket) end
$$;

create or replace function app.has_own_store() returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from storage.objects where bucket_id like 'orvane-%')
$$;

create or replace function app.stored_files()
returns table (bucket text, path text, owner text, folder text, size bigint, created_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select bucket_id, name, split_part(name, '/', 1), case when bucket_id like 'orvane-%' then split_part(name, '/', 2) else '' end,
    coalesce((metadata ->> 'size')::bigint, 0), created_at
  from storage.objects
  union all
  select 'orvane-hub', path, split_part(path, '/', 1), split_part(path, '/', 2), size, created_at
  from public.stored_uploads where not app.has_own_store()
$$;

create or replace function app.stored_folders()
returns table (bucket text, owner text, folder text, area text, is_orphan boolean, files bigint, size bigint)
language sql stable security definer set search_path = '' as $$
  with folders as materialized (
    select f.bucket, f.owner, f.folder, count(*) as files, sum(f.size)::bigint as size from app.stored_files() f group by 1, 2, 3
  )
  select f.bucket, f.owner, f.folder, app.file_area(f.bucket, f.folder),
    -- Folders of people are no workspaces.
    f.bucket <> 'avatars' and app.as_id(f.owner) is not null and w.id is null, f.files, f.size
  from folders f left join public.workspaces w on w.id = app.as_id(f.owner)
$$;

create or replace function public.wardel_storage() returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return (select coalesce(jsonb_agg(to_jsonb(a)), '[]') from (
    select area as name, coalesce(bool_or(b.public), false) as is_public, sum(files) as files, sum(size) as size,
      coalesce(sum(files) filter (where is_orphan), 0) as orphans
    from app.stored_folders() f left join storage.buckets b on b.id = f.bucket and b.id not like 'orvane-%' group by area order by area
  ) a);
end $$;

select app.offer('public.wardel_storage()', 'authenticated');

create or replace function public.wardel_files(p_area text, p_from int default 0, p_size int default 100) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return (select coalesce(jsonb_agg(to_jsonb(f)), '[]') from (
    select folder, f.size, f.created_at, d.is_orphan
    from app.stored_files() f join app.stored_folders() d using (bucket, owner, folder)
    where d.area = p_area order by f.created_at desc, f.path offset p_from limit least(p_size, 5000)
  ) f);
end $$;

select app.offer('public.wardel_files(text,int,int)', 'authenticated');

create or replace function public.orphaned_files(p_area text) returns table (bucket text, path text)
language sql stable security definer set search_path = '' as $$
  select f.bucket, f.path from app.stored_files() f join app.stored_folders() d using (bucket, owner, folder)
  where d.area = p_area and d.is_orphan order by f.path limit 500
$$;

select app.offer('public.orphaned_files(text)', 'service_role');

create or replace function public.forget_uploads(p_paths text[]) returns void language sql security definer set search_path = '' as $$
  delete from public.stored_uploads where path = any (p_paths)
$$;

select app.offer('public.forget_uploads(text[])', 'service_role');

create or replace function app.is_allowed_type(p_allowed text, p_path text, p_type text) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(bool_or(case
    when entry like '.%' then lower(p_path) like '%' || replace(replace(entry, '_', '\_'), '%', '')
    when entry like '%/*' then starts_with(lower(p_type), left(entry, -1))
    else split_part(lower(p_type), ';', 1) = entry end), true)
  from unnest(string_to_array(lower(p_allowed), ',')) e, trim(e) entry where entry <> ''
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
  insert into public.stored_uploads (path, user_id, size) values (p_path, p_user_id, coalesce(p_size, 0))
  on conflict (path) do update set user_id = excluded.user_id, size = excluded.size, created_at = now();
end $$;

select app.offer('public.note_upload(uuid,text,bigint,text)', 'service_role');

create or replace function app.whole(p_text text) returns int language sql immutable set search_path = '' as $$
  select nullif(case when trim(p_text) ~ '^\d{1,9}$' then trim(p_text)::int end, 0)
$$;

create or replace function app.maintenance_message() returns text language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select nullif(trim(value ->> 'maintenanceMessage'), '') from public.app_settings where key = 'system_settings'),
    'We''re performing scheduled maintenance. Please check back soon.')
  from public.admin_feature_flags where key = 'maintenance_mode' and enabled
$$;

create or replace function app.session_hours() returns int language sql stable security definer set search_path = '' as $$
  select app.whole(value ->> 'maxSessionHours') from public.app_settings where key = 'security_settings'
$$;

create or replace function app.is_guarded() returns boolean language sql stable security definer set search_path = '' as $$
  select app.maintenance_message() is not null or app.session_hours() is not null
$$;

create or replace function app.check_request() returns void language plpgsql stable security definer set search_path = '' as $$
declare
  v_hours constant int := app.session_hours();
  v_message constant text := app.maintenance_message();
  v_since timestamptz;
begin
  if auth.role() = 'service_role' then return; end if;
  if v_hours is not null then
    select to_timestamp(max((m ->> 'timestamp')::float8)) into v_since
    from jsonb_array_elements(app.list(auth.jwt() -> 'amr')) m where jsonb_typeof(m) = 'object';
    if v_since < now() - v_hours * interval '1 hour' then
      raise exception 'Your session has ended. Sign in again.' using errcode = 'PT401', detail = 'session_ended';
    end if;
  end if;
  if v_message is not null and not public.is_super_admin() then
    raise exception '%', v_message using errcode = 'PT503', detail = 'maintenance';
  end if;
end $$;

create or replace function app.tell_gate() returns trigger language plpgsql set search_path = '' as $$
begin
  notify gate;
  return null;
end $$;

create or replace function app.log_flag() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_admin('setting_updated', 'feature_flag', new.id::text, jsonb_build_object('key', new.key, 'enabled', new.enabled));
  return null;
end $$;

create or replace function app.mail_settings() returns jsonb language sql stable security definer set search_path = '' as $$
  select value from public.app_settings where key = 'mail_settings'
$$;

create or replace function app.is_blocked(p_email text) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (
    select from jsonb_array_elements_text(app.list(app.mail_settings() -> 'blocklist')) b
    where ltrim(lower(trim(b)), '@') in (lower(trim(p_email)), split_part(lower(trim(p_email)), '@', 2)))
$$;

create or replace function public.check_mail(p_to text, p_event text default null) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'refused', case
      when exists (
        select from jsonb_array_elements(app.list(app.mail_settings() -> 'notifEvents')) e
        where e ->> 'id' = p_event and e -> 'enabled' = 'false') then 'switched_off'
      when app.is_blocked(p_to) then 'blocked' end,
    'fromName', nullif(trim(app.mail_settings() ->> 'senderName'), ''),
    'replyTo', nullif(trim(app.mail_settings() ->> 'replyTo'), '')))
$$;

select app.offer('public.check_mail(text,text)', 'service_role');

create or replace function public.note_mail(p_event text, p_to text, p_subject text, p_status text, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.admin_mail_log (event, recipient, subject, status, error)
  values (p_event, case when p_event is not null then p_to end, case when p_event is not null then p_subject end, p_status, p_error);
  if random() < 0.01 then delete from public.admin_mail_log where created_at < now() - interval '90 days'; end if;
end $$;

select app.offer('public.note_mail(text,text,text,text,text)', 'service_role');

create or replace function public.wardel_mail_counts() returns table (event text, status text, count bigint)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return query select l.event, l.status, count(*) from public.admin_mail_log l
    where l.created_at > now() - interval '30 days' group by 1, 2
    union all
    select 'mailings', case m.status when 'sent' then 'delivered' when 'dropped' then 'failed' when 'uncertain' then 'failed' when 'failed' then 'failed' else 'pending' end, count(*)
    from public.mail_letters m where m.due_at > now() - interval '30 days' group by 1, 2;
end $$;

select app.offer('public.wardel_mail_counts()', 'authenticated');

create or replace function app.log_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is not null then
    perform app.log_admin('role_changed', 'user', coalesce(new.user_id, old.user_id)::text,
      jsonb_build_object('role', coalesce(new.role, old.role), 'granted', tg_op = 'INSERT'));
  end if;
  return null;
end $$;

create or replace function app.keep_super_admin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and (new.user_id, new.role) is distinct from (old.user_id, old.role) then
    raise exception 'A role is given or taken away, never moved.' using errcode = '42501';
  end if;
  -- Two who remove each other at the same moment go one after the other.
  perform pg_advisory_xact_lock(hashtext('super administrators'));
  if tg_op = 'DELETE' and exists (select from auth.users where id = old.user_id)
    and not exists (select from public.user_roles where role = old.role and id <> old.id)
  then
    raise exception 'The last super administrator stays. Appoint another one first.' using errcode = '23514';
  end if;
  return coalesce(new, old);
end $$;

create or replace function public.wardel_people(
  p_search text default '', p_role text default null, p_from int default 0, p_size int default 100
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare v_pattern constant text := '%' || replace(replace(replace(trim(p_search), '\', '\\'), '%', '\%'), '_', '\_') || '%';
begin
  perform app.require_super_admin();
  return (
    with found as (
      select p.user_id, p.display_name, p.username, p.email, p.avatar_url, p.created_at, r.role
      from public.profiles p left join public.user_roles r on r.user_id = p.user_id and r.role = 'super_admin'
      where (trim(p_search) = '' or p.display_name ilike v_pattern or p.username ilike v_pattern or p.email ilike v_pattern)
        and (p_role is null or coalesce(r.role, 'user') = p_role)
    )
    select jsonb_build_object('total', (select count(*) from found), 'people', coalesce(jsonb_agg(to_jsonb(f)), '[]'))
    from (select * from found order by created_at desc, user_id offset p_from limit least(p_size, 5000)) f
  );
end $$;

select app.offer('public.wardel_people(text,text,int,int)', 'authenticated');

create or replace function public.wardel_figures(p_zone text) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_bookings bigint := 0;
  v_today constant date := (now() at time zone p_zone)::date;
begin
  perform app.require_super_admin();
  if to_regclass('public.bookings') is not null then execute 'select count(*) from public.bookings' into v_bookings; end if;
  return jsonb_build_object(
    'totalUsers', (select count(*) from public.profiles),
    'totalPages', (select count(*) from public.pages where deleted_at is null),
    'totalWorkspaces', (select count(*) from public.workspaces),
    'totalDocuments', (select count(*) from public.scrivana_documents),
    'totalSheets', (select count(*) from public.databases),
    'totalBookings', v_bookings,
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

create or replace function public.wardel_names(p_user_ids uuid[]) returns table (user_id uuid, name text, avatar_url text)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return query select p.user_id, coalesce(nullif(trim(p.display_name), ''), p.email), p.avatar_url
    from public.profiles p where p.user_id = any (p_user_ids);
end $$;

select app.offer('public.wardel_names(uuid[])', 'authenticated');

create or replace function public.note_set_password(p_admin_id uuid, p_user_id uuid) returns void
language sql security definer set search_path = '' as $$
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id)
  values (p_admin_id, 'password_set', 'user', p_user_id::text)
$$;

select app.offer('public.note_set_password(uuid,uuid)', 'service_role');

create or replace function app.log_setting() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is not null and coalesce(current_setting('app.restoring', true), '') <> 'yes' then
    perform app.log_admin('setting_updated', 'setting', coalesce(new.key, old.key));
  end if;
  return null;
end $$;

create or replace function public.export_app_settings() returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  perform app.log_admin('settings_exported', 'system');
  return (select coalesce(jsonb_agg(jsonb_build_object('key', key, 'value', value) order by key), '[]') from public.app_settings);
end $$;

select app.offer('public.export_app_settings()', 'authenticated');

create or replace function public.restore_app_settings(p_settings jsonb) returns int language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  if jsonb_typeof(p_settings) <> 'array' or exists (
    select from jsonb_array_elements(p_settings) s
    where jsonb_typeof(s) <> 'object' or coalesce(s ->> 'key', '') = '' or not s ? 'value'
  ) then
    raise exception 'Invalid settings file' using errcode = 'PT422';
  end if;
  perform set_config('app.restoring', 'yes', true);
  insert into public.app_settings (key, value, updated_at, updated_by)
  -- Of two entries for one key the later one counts.
  select distinct on (s ->> 'key') s ->> 'key', s -> 'value', now(), auth.uid()
  from jsonb_array_elements(p_settings) with ordinality e (s, n) order by s ->> 'key', n desc
  on conflict (key) do update set value = excluded.value, updated_at = excluded.updated_at, updated_by = excluded.updated_by;
  perform set_config('app.restoring', '', true);
  perform app.log_admin('settings_restored', 'system', null, jsonb_build_object('count', jsonb_array_length(p_settings)));
  return jsonb_array_length(p_settings);
end $$;

select app.offer('public.restore_app_settings(jsonb)', 'authenticated');

create or replace function public.is_hosted() returns boolean language sql stable security definer set search_path = '' as $$
  select to_regclass('auth.identities') is not null
$$;

select app.offer('public.is_hosted()', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger count_audit after insert on public.admin_audit_log referencing new table as added
  for each statement execute function app.count_audit();
create trigger log_flag after update of enabled on public.admin_feature_flags
  for each row when (old.enabled <> new.enabled) execute function app.log_flag();
create trigger tell_gate after insert or update or delete on public.admin_feature_flags
  for each statement execute function app.tell_gate();
create trigger log_setting after insert or update or delete on public.app_settings
  for each row execute function app.log_setting();
create trigger tell_gate after insert or update or delete on public.app_settings
  for each statement execute function app.tell_gate();
create trigger keep_super_admin before update or delete on public.user_roles
  for each row execute function app.keep_super_admin();
create trigger log_role after insert or delete on public.user_roles
  for each row execute function app.log_role();

grant execute on function app.check_request() to anon, authenticated, service_role;
do $$ begin
  if exists (select from pg_roles where rolname = 'authenticator') then
    execute 'alter role authenticator set pgrst.db_pre_request = ''app.check_request''';
    notify pgrst, 'reload config';
  end if;
end $$;

create trigger keep_org_admin before update or delete on public.organization_roles
  for each row execute function app.keep_org_admin();
create trigger follow after insert or update of name, description, icon on public.organizations
  for each row execute function app.follow_organization();
create trigger follow after insert or delete on public.organization_roles
  for each row execute function app.follow_organization_role();
create trigger follow_change after update of role on public.organization_roles
  for each row when (old.role <> new.role) execute function app.follow_organization_role();
create trigger follow after insert or delete or update of name, description, icon on public.organization_teams
  for each row execute function app.follow_team();
create trigger follow after insert or delete on public.team_members
  for each row execute function app.follow_team_member();
create trigger complete before insert or update on public.organization_goals
  for each row execute function app.complete_goal();
create trigger follow_key_results after insert or delete or update of progress, parent_goal_id on public.organization_goals
  for each row execute function app.follow_key_results();
create trigger complete before insert on public.organization_goal_checkins
  for each row execute function app.complete_checkin();
create trigger follow after insert on public.organization_goal_checkins
  for each row execute function app.follow_checkin();

select app.protect_organization(t) from unnest(array['organization_roles', 'organization_teams', 'team_members',
  'organization_goal_cycles', 'organization_goal_templates', 'organization_goals', 'organization_goal_dependencies',
  'organization_goal_checkins']::regclass[]) t;
select app.protect_organization(t, 'org_admin') from unnest(array['organization_invitations', 'organization_activity']::regclass[]) t;
select app.let_admins_write('public.organization_goal_cycles');
select app.let_admins_write('public.organization_goal_templates');

select app.lock_table('public.organizations');
revoke insert, update on public.organizations from authenticated;
grant update (name, description, icon) on public.organizations to authenticated;
create policy read on public.organizations for select to authenticated
  using (id = any ((select app.my_organizations())::uuid[]) or (select public.is_super_admin()));
create policy change on public.organizations for update to authenticated
  using (id = any ((select app.my_organizations('org_admin'))::uuid[]));
create policy remove on public.organizations for delete to authenticated
  using (id = any ((select app.my_organizations('org_admin'))::uuid[]));

select app.only_read(t) from unnest(array['organization_roles', 'organization_activity']::regclass[]) t;
revoke insert, update on public.organization_invitations from authenticated;
create policy remove on public.organization_invitations for delete to authenticated
  using (organization_id = any ((select app.my_organizations('org_admin'))::uuid[]));

-- A lead looks after the teams that they are in.
create policy add on public.organization_teams for insert to authenticated
  with check (organization_id = any ((select app.my_organizations('org_admin'))::uuid[]));
create policy change on public.organization_teams for update to authenticated using (id = any ((select app.my_led_teams())::uuid[]));
create policy remove on public.organization_teams for delete to authenticated
  using (organization_id = any ((select app.my_organizations('org_admin'))::uuid[]));
revoke update on public.organization_teams from authenticated;
grant update (name, description, icon) on public.organization_teams to authenticated;
create policy add on public.team_members for insert to authenticated with check (team_id = any ((select app.my_led_teams())::uuid[]));
create policy remove on public.team_members for delete to authenticated using (team_id = any ((select app.my_led_teams())::uuid[]));
revoke update on public.team_members from authenticated;

create policy add on public.organization_goals for insert to authenticated
  with check (organization_id = any ((select app.my_organizations('org_admin'))::uuid[]) or team_id = any ((select app.my_led_teams())::uuid[]));
create policy change on public.organization_goals for update to authenticated using (id = any ((select app.my_goals())::uuid[]));
create policy remove on public.organization_goals for delete to authenticated
  using (organization_id = any ((select app.my_organizations('org_admin'))::uuid[]) or team_id = any ((select app.my_led_teams())::uuid[]));
revoke update on public.organization_goals from authenticated;
grant update (cycle_id, parent_goal_id, title, description, status, progress, target_value, current_value, unit, owner_id, team_id, due_date)
  on public.organization_goals to authenticated;
create policy add on public.organization_goal_checkins for insert to authenticated with check (goal_id = any ((select app.my_goals())::uuid[]));
create policy remove on public.organization_goal_checkins for delete to authenticated
  using (user_id = (select auth.uid()) or organization_id = any ((select app.my_organizations('org_admin'))::uuid[]));
revoke update on public.organization_goal_checkins from authenticated;
create policy add on public.organization_goal_dependencies for insert to authenticated with check (source_goal_id = any ((select app.my_goals())::uuid[]));
create policy remove on public.organization_goal_dependencies for delete to authenticated using (source_goal_id = any ((select app.my_goals())::uuid[]));
revoke update on public.organization_goal_dependencies from authenticated;

-- Drafts are for those who write them.
select app.lock_table('public.organization_announcements');
create policy read on public.organization_announcements for select to authenticated
  using (published_at is not null and organization_id = any ((select app.my_organizations())::uuid[])
    or organization_id = any ((select app.my_organizations('org_admin'))::uuid[]) or (select public.is_super_admin()));
create policy manage on public.organization_announcements to authenticated
  using (organization_id = any ((select app.my_organizations('org_admin'))::uuid[]) or (select public.is_super_admin()))
  with check (organization_id = any ((select app.my_organizations('org_admin'))::uuid[]) or (select public.is_super_admin()));
select app.protect_personal('public.announcement_reads');
create policy readable on public.announcement_reads as restrictive to authenticated
  using (announcement_id in (select id from public.organization_announcements));

select app.announce('public.organization_goal_cycles', 'public.organization_goals', 'public.organization_announcements');
