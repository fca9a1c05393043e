-- What can be booked, and with whom.

-- Whether a link of somebody who had this event type before leads here. Its short name may be another one by now, where its new
-- owner had one of the same name.
create or replace function app.was_at(p public.meeting_types, p_owner uuid, p_slug text) returns boolean language sql immutable set search_path = '' as $$
  select exists (select from unnest(p.former_owners, p.former_slugs) f (owner, slug) where f.owner = p_owner and f.slug = p_slug)
$$;

create or replace function app.booking_slug() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_slug constant text := coalesce(nullif(trim('-' from left(regexp_replace(lower(coalesce(nullif(trim(new.slug), ''), new.title)), '[^a-z0-9]+', '-', 'g'), 60)), ''), 'meeting');
  v_n int := 1;
begin
  if tg_op = 'UPDATE' and new.slug = old.slug and new.created_by = old.created_by then return new; end if;
  new.slug := v_slug;
  while exists (
    select from public.meeting_types t
    where id <> new.id and (created_by = new.created_by and slug = new.slug or former_owners @> array[new.created_by] and app.was_at(t, new.created_by, new.slug))) loop
    v_n := v_n + 1;
    new.slug := v_slug || '-' || v_n;
  end loop;
  return new;
end $$;

create or replace function app.guard_meeting_type() returns trigger language plpgsql set search_path = '' as $$
begin
  -- Links of others would lead here.
  new.former_owners := case when tg_op = 'INSERT' then '{}' else old.former_owners end;
  new.former_slugs := case when tg_op = 'INSERT' then '{}' else old.former_slugs end;
  if new.calendar_id is not null and not exists (select from public.user_calendars where id = new.calendar_id and user_id = new.created_by)
    and (tg_op = 'INSERT' or new.calendar_id is distinct from old.calendar_id) then
    raise exception 'This calendar belongs to somebody else.' using errcode = '42501';
  end if;
  if new.team_id is not null and not exists (select from public.daymark_teams where id = new.team_id and workspace_id = new.workspace_id) then
    raise exception 'This team belongs to another workspace.' using errcode = '42501';
  end if;
  return new;
end $$;

-- Strangers book whoever is a host, so it takes a colleague who has saved their hours.
create or replace function app.guard_host() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id constant uuid := case tg_argv[0]
    when 'meeting_type_id' then (select workspace_id from public.meeting_types where id = (to_jsonb(new) ->> 'meeting_type_id')::uuid)
    else (select workspace_id from public.daymark_teams where id = (to_jsonb(new) ->> 'team_id')::uuid) end;
begin
  if tg_op = 'UPDATE' then
    if new.user_id <> old.user_id or to_jsonb(new) -> tg_argv[0] <> to_jsonb(old) -> tg_argv[0] then
      raise exception 'A host can’t become somebody else.' using errcode = '42501';
    end if;
    return new;
  end if;
  if not exists (select from public.workspace_members where workspace_id = v_workspace_id and user_id = new.user_id and role <> 'guest')
    or not exists (select from public.daymark_hours where user_id = new.user_id) then
    raise exception 'Only colleagues who have saved their hours can be booked.' using errcode = '42501';
  end if;
  return new;
end $$;

-- Strangers can book them from now on: whoever doesn't want that takes themselves out again.
create or replace function app.tell_host() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_details constant jsonb := '{"notice": "Guests can book you now"}';
begin
  if tg_argv[0] = 'meeting_type_id' then
    perform app.notify(t, 'hosting', array[new.user_id], v_details) from public.meeting_types t where id = (to_jsonb(new) ->> 'meeting_type_id')::uuid;
  else
    perform app.notify(t, 'hosting', array[new.user_id], v_details) from public.daymark_teams t where id = (to_jsonb(new) ->> 'team_id')::uuid;
  end if;
  return null;
end $$;

-- The event types that the caller looks after.
create or replace function app.my_meeting_types() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.meeting_types
  where created_by = auth.uid() and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[])
$$;

create or replace function app.begin_meeting_type() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.meeting_type_questions (meeting_type_id, built_in, label, question_type, is_required)
  values (new.id, 'notes', 'Anything that helps us prepare', 'textarea', false);
  return null;
end $$;

-- Who meets the guests of an event type, in the order in which they are asked.
create or replace function app.hosts_of(p_type public.meeting_types) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select case when p_type.scheduling_mode = 'individual' or hosts = '{}' then array[p_type.created_by] else hosts end
  from (
    -- Of those with the same priority, whoever has given the fewest guests an hour lately: also where they have still to answer, or nobody came.
    select coalesce(array_agg(user_id order by place, (
      select count(*) from public.bookings b
      where b.host_ids @> array[h.user_id] and b.meeting_type_id = p_type.id and b.status in ('pending', 'confirmed', 'no_show') and b.starts_at > now() - interval '30 days'), user_id), '{}') as hosts
    from (
      select h.user_id, min(h.priority) as place
      from (
        select user_id, priority from public.team_meeting_members where meeting_type_id = p_type.id and is_active
        union all select user_id, priority from public.daymark_team_members where team_id = p_type.team_id and is_active
      ) h join public.workspace_members m on m.workspace_id = p_type.workspace_id and m.user_id = h.user_id and m.role <> 'guest'
      group by 1) h) h
$$;

create or replace function app.type_for_guests(t public.meeting_types) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', t.id, 'slug', t.slug, 'title', t.title, 'description', t.description, 'color', t.color,
    'duration_minutes', t.duration_minutes, 'available_durations', t.available_durations, 'location_type', t.location_type,
    'location_details', case when t.location_type = 'in_person' then t.location_details else '' end,
    'requires_confirmation', t.requires_confirmation, 'max_days_ahead', t.max_days_ahead,
    'max_attendees', case when t.is_group_booking then t.max_attendees else 11 end, 'allowed_timezones', t.allowed_timezones,
    'questions', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'built_in', built_in, 'label', label, 'question_type', question_type,
        'is_required', is_required, 'placeholder', placeholder, 'options', options) order by display_order, id), '[]')
      from public.meeting_type_questions where meeting_type_id = t.id))
$$;

-- A booking page by its host's name, also by one that they had before, and one event type of it. What somebody has left behind
-- is shown with whoever looks after it now.
create or replace function public.find_booking_page(p_name text, p_slug text default null) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'host_id', p.user_id, 'name', app.person_label(p.user_id), 'avatar_url', p.avatar_url,
    'branding', (select to_jsonb(b) - '{id,user_id,document_font,document_company_name,created_at,updated_at}'::text[]
      from public.booking_page_branding b where b.user_id = p.user_id),
    'types', (
      -- By the name under which it was asked for, since the page goes on asking by it.
      select coalesce(jsonb_agg(app.type_for_guests(t) || jsonb_build_object('slug', coalesce(p_slug, t.slug)) order by t.duration_minutes, t.title, t.id), '[]')
      from public.meeting_types t
      where (t.created_by = n.user_id and coalesce(t.slug = p_slug, true) or t.former_owners @> array[n.user_id] and app.was_at(t, n.user_id, p_slug)) and t.is_active
        and exists (select from public.daymark_hours where user_id = any (app.hosts_of(t)))))
  from app.booking_names n join public.profiles p on p.user_id = coalesce((
    select created_by from public.meeting_types t where former_owners @> array[n.user_id] and app.was_at(t, n.user_id, p_slug) limit 1), n.user_id)
  where n.name = lower(p_name)
$$;
select app.offer('public.find_booking_page(text,text)', 'service_role');

-- What messengers say of a booking page, and of one event type.
create or replace function public.daymark_introduce(p_name text, p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', concat(shown.title || ' with ', page ->> 'name'), 'company', shown.company)
  from public.find_booking_page(p_name, p_slug) page, lateral (
    select case when p_slug is not null then min(t.title) end as title,
      case when count(distinct t.workspace_id) = 1 then min(app.company_name(t.workspace_id)) end as company
    from public.meeting_types t join jsonb_array_elements(page -> 'types') e on t.id = (e ->> 'id')::uuid) shown
  where page is not null
$$;
select app.offer('public.daymark_introduce(text,text)', 'service_role');

-- By what an event type's free times are worked out, and with whom.
create or replace function public.meeting_type_to_book(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(t) || jsonb_build_object('hosts', app.hosts_of(t), 'for_guests', app.type_for_guests(t))
  from public.meeting_types t where t.id = p_id
$$;
select app.offer('public.meeting_type_to_book(uuid)', 'service_role');
