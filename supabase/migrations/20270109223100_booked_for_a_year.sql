-- The short names under which links of former owners lead to an event type.
alter table public.meeting_types add column former_slugs text[] not null default '{}';
alter table public.meeting_types disable trigger user;
update public.meeting_types set former_slugs = array_fill(slug, array[cardinality(former_owners)]) where former_owners <> '{}';
alter table public.meeting_types enable trigger user;

-- Nobody could choose an order in a team: whoever came first met every guest who suited them.
update public.daymark_team_members set priority = 0 where priority <> 0;

-- Japanese, Chinese and Thai write "API" or a name into a sentence without blanks around it: it is a word of its own there, too.
alter table public.gatheron_segments drop column words;
alter table public.gatheron_segments add column words tsvector generated always as (
  to_tsvector('simple', regexp_replace(text, '([\u3040-\u30ff\u3400-\u9fff\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]+)', ' \1 ', 'g'))) stored;
create index on public.gatheron_segments using gin (words) with (fastupdate = off);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.tell_of_booking(p public.bookings, p_event text, p_by text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_data constant jsonb := jsonb_build_object('id', p.id, 'event_type', p.title, 'status', p.status, 'starts_at', p.starts_at, 'ends_at', p.ends_at,
    'location', p.location, 'meeting_url', p.meeting_url, 'cancellation_reason', p.cancellation_reason, 'reschedule_count', p.reschedule_count);
begin
  -- Nobody gets a letter that says they didn't come.
  if p_event <> 'no_show' then
    perform public.schedule_work('daymark-letters',
      jsonb_build_object('booking_id', p.id, 'sequence', p.sequence, 'event', p_event, 'by_guest', p_by is not null, 'starts_at', p.starts_at),
      now(), p_event || ' ' || p.id || ' ' || p.sequence);
  end if;
  perform app.happened(p, p_event, p.host_ids, jsonb_build_object('by', p_by, 'notice', case p_event
    when 'created' then 'New booking' when 'requested' then 'Somebody asks for a meeting' when 'rescheduled' then case p.status when 'pending' then 'Another time is asked for' else 'Booking moved' end
    when 'cancelled' then 'Booking cancelled' when 'expired' then 'A request has lapsed' when 'handed_on' then 'You take over a booking' else null end,
    'message', p.title || ' · ' || p.guest_name));
  for v in
    select id, config from public.daymark_booking_workflows
    where user_id = any (p.host_ids) and workflow_type = 'webhook' and is_enabled and (meeting_type_id is null or meeting_type_id = p.meeting_type_id)
      and config -> 'events' ? ('booking_' || p_event)
  loop
    perform app.queue_delivery('daymark', null, v.id, 'booking_' || p_event, v_data || case when v.config -> 'include_guest_details' = 'false' then '{}'
      else jsonb_build_object('guest_name', p.guest_name, 'guest_email', p.guest_email) end);
  end loop;
end $$;

create or replace function app.settle_booking(p public.bookings, p_status text, p_reason text, p_by text default null) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v public.bookings;
begin
  update public.bookings b set status = p_status, sequence = sequence + 1, was_confirmed = was_confirmed or p_status = 'confirmed',
    -- Whoever never got an answer to their press, and heard by letter that it came to nothing, books anew with the next one.
    request_id = case when p_status not in ('cancelled', 'rejected', 'expired') then request_id end,
    cancellation_reason = case when p_status in ('cancelled', 'rejected') then nullif(trim(p_reason), '') else cancellation_reason end
  where id = p.id and case p_status
    when 'confirmed' then status = 'pending' and ends_at > now() or status = 'no_show'
    when 'rejected' then status = 'pending'
    when 'expired' then status = 'pending'
    when 'cancelled' then status in ('pending', 'confirmed') and ends_at > now()
    when 'no_show' then status = 'confirmed' and starts_at <= now()
    else false end
  returning * into v;
  if not found then return false; end if;
  if p_status = 'confirmed' then perform app.plan_booking(v); end if;
  -- Somebody came after all: nobody needs a letter about that.
  if p.status = 'no_show' then return true; end if;
  perform app.tell_of_booking(v, case p_status when 'confirmed' then 'created' else p_status end, p_by);
  return true;
end $$;

create or replace function app.works_at(p_user_id uuid, p public.bookings) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.daymark_settings s
      cross join lateral (select p.starts_at at time zone coalesce(s.timezone, 'UTC') as begins, p.ends_at at time zone coalesce(s.timezone, 'UTC') as ends) l
      join public.daymark_hours h on h.user_id = s.user_id and h.weekday = extract(dow from l.begins)
      cross join lateral jsonb_array_elements(h.slots) slot
    where s.user_id = p_user_id and slot ->> 'start' <= to_char(l.begins, 'HH24:MI')
      and slot ->> 'end' >= case when l.ends::date > l.begins::date then '24:00' else to_char(l.ends, 'HH24:MI') end)
$$;

create or replace function app.hand_on_bookings(p_workspace_id uuid, p_user_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_type public.meeting_types;
  v_next uuid;
  v_actor constant text := coalesce(current_setting('app.actor', true), '');
begin
  -- It comes from whoever leaves. An admin who takes them out may be the one who meets their guests, and hears of it like others.
  perform set_config('app.actor', coalesce(app.person_label(p_user_id), 'A former colleague'), true);
  for v in
    select * from public.bookings where workspace_id = p_workspace_id and host_ids @> array[p_user_id] and status in ('pending', 'confirmed') and ends_at > now()
    order by starts_at
  loop
    v_next := (
      select h from public.meeting_types t, unnest(app.hosts_of(t)) with ordinality u (h, n)
      where t.id = v.meeting_type_id and h <> p_user_id and h <> all (v.host_ids) and app.is_free_for(h, v)
      -- Nobody gets up at night for it while a colleague elsewhere is at work.
      order by app.works_at(h, v) desc, n limit 1);
    if v_next is null and cardinality(v.host_ids) = 1 then v_next := app.heir_of(p_workspace_id, p_user_id); end if;
    if v_next is null and cardinality(v.host_ids) = 1 then continue; end if;
    update public.bookings set host_ids = ids, host_user_id = ids[1], sequence = sequence + 1,
      -- A link of the former host's own account opens to nobody else.
      meeting_url = case when ids[1] = host_user_id then meeting_url end
    from (select case when v_next is null then array_remove(v.host_ids, p_user_id) else array_replace(v.host_ids, p_user_id, v_next) end as ids) i
    where id = v.id returning bookings.* into v;
    perform app.plan_booking(v);
    -- What was only asked for still needs an answer, now from somebody else.
    perform app.tell_of_booking(v, case v.status when 'pending' then 'requested' else 'handed_on' end);
  end loop;
  for v_type in
    update public.meeting_types t set former_owners = former_owners || created_by, former_slugs = former_slugs || slug, created_by = n.next
    from (select app.heir_of(p_workspace_id, p_user_id) as next) n
    where t.workspace_id = p_workspace_id and t.created_by = p_user_id and n.next is not null returning t.*
  loop
    perform app.notify(v_type, 'handed_on', array[v_type.created_by], jsonb_build_object('notice', 'You take over an event type', 'message', v_type.title
      || case when exists (select from public.daymark_hours where user_id = v_type.created_by) then '' else '. Save your hours, or its guests find none.' end));
  end loop;
  perform set_config('app.actor', v_actor, true);
  delete from public.team_meeting_members h using public.meeting_types t where h.meeting_type_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
  delete from public.daymark_team_members h using public.daymark_teams t where h.team_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
end $$;

create or replace function public.calendar_reach(p_user_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('zone', (select timezone from public.daymark_settings where user_id = p_user_id), 'days', greatest(120, (
    select max(case max_days_ahead when 0 then 730 else max_days_ahead end) + 2 from public.meeting_types
    where is_active and (created_by = p_user_id or id in (select meeting_type_id from public.team_meeting_members where user_id = p_user_id)
      or team_id in (select team_id from public.daymark_team_members where user_id = p_user_id)))))
$$;

select app.offer('public.calendar_reach(uuid)', 'service_role');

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

create or replace function public.restore_recordings(p_ids uuid[]) returns int language plpgsql security definer set search_path = '' as $$
declare
  v_count int;
  v_begun int;
begin
  with back as (
    update public.gatheron_recordings set deleted_at = null
    where id = any (p_ids) and deleted_at is not null
      and (created_by = auth.uid() and workspace_id = any (app.my_workspaces()) or not is_private and workspace_id = any (app.my_workspaces('admin')))
    returning id, status
  )
  -- What was being written down stopped with the recording, and goes on with it.
  select count(*), count(case when status in ('processing', 'transcribing') then
    public.schedule_work('gatheron-transcribe', jsonb_build_object('recording_id', id, 'user_id', auth.uid(), 'lane', id)) end)
  into v_count, v_begun from back;
  return v_count;
end $$;

select app.offer('public.restore_recordings(uuid[])', 'authenticated');

create or replace function public.gatheron_care() returns void language sql security definer set search_path = '' as $$
  -- What was tried for the last time says so, instead of being at it for ever.
  select public.settle_recording(id, 'failed', 'It was tried several times. Please try again later.') from public.gatheron_recordings r
  where status in ('processing', 'transcribing') and not exists (
    select from public.due_work where kind = 'gatheron-transcribe' and status in ('waiting', 'running') and payload ->> 'recording_id' = r.id::text);
  delete from public.gatheron_recordings where id in (
    select id from public.gatheron_recordings where deleted_at < now() - interval '1 day' order by deleted_at limit 50);
  -- Somebody has cleared out hundreds: they don't wait for the next hours.
  select public.schedule_work('gatheron-care') where exists (select from public.gatheron_recordings where deleted_at < now() - interval '1 day')
$$;

select app.offer('public.gatheron_care()', 'service_role');

create or replace function public.gatheron_search_transcripts(search_query text, result_limit int default 20, result_offset int default 0, only_workspace uuid default null)
returns table (recording_id uuid, recording_title text, recorded_at timestamptz, speaker text, start_time numeric, text text)
language plpgsql stable security definer set search_path = '' set gin_fuzzy_search_limit = 5000 set enable_seqscan = off set work_mem = '32MB' as $$
declare
  v_limit constant int := greatest(least(result_limit, 100), 0);
  v_query constant tsquery := (
    select to_tsquery('simple', string_agg(quote_literal(word) || case when length(word) > 2 then ':*' else '' end, ' & '))
    -- Whoever writes Japanese may type "ＡＰＩ" for "API".
    from (select unnest(tsvector_to_array(to_tsvector('simple', normalize(left(search_query, 1000), nfkc)))) as word) w);
  v_words constant text[] := array(
    select '%' || regexp_replace(word, '([\\%_])', '\\\1', 'g') || '%' from regexp_split_to_table(trim(left(search_query, 1000)), '\s+') word);
  v_pairs constant text[] := app.sign_pairs(left(search_query, 1000));
  v_count int;
begin
  if app.has_signs(search_query) then
    return query
      select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
      from app.heard_transcripts(only_workspace, 30) t join public.gatheron_segments s on s.transcript_id = t.id
      where s.text ilike all (v_words) order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit offset result_offset;
    get diagnostics v_count = row_count;
    if v_count = v_limit then return; end if;
    perform set_config('gin_fuzzy_search_limit', '0', true);
    return query
      select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
      from (select * from public.gatheron_segments g where app.has_signs(g.text) and app.sign_pairs(g.text) @> v_pairs and g.text ilike all (v_words)) s
      join app.heard_transcripts(only_workspace) t on t.id = s.transcript_id
      order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit - v_count offset result_offset + v_count;
    return;
  end if;
  if v_query is null then return; end if;
  return query
    select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
    from app.heard_transcripts(only_workspace, 30) t join public.gatheron_segments s on s.transcript_id = t.id
    where s.words @@ v_query order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit offset result_offset;
  get diagnostics v_count = row_count;
  if v_count = v_limit then return; end if;
  return query
    select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
    from (select * from public.gatheron_segments g where g.words @@ v_query limit 5000) s join app.heard_transcripts(only_workspace) t on t.id = s.transcript_id
    order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit - v_count offset result_offset + v_count;
end $$;

select app.offer('public.gatheron_search_transcripts(text,int,int,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
