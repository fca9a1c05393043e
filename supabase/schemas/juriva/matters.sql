-- Matters and who takes part in them. They are open to those who may see agreements, and to nobody else.

-- What a workspace chose ("reminders.days"), else what src/lib/settingDefaults.ts says.
create or replace function app.juriva_setting(p_workspace_id uuid, p_key text) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select value #>> '{}' from public.juriva_settings where workspace_id = p_workspace_id and key = p_key),
    app.setting_defaults() #>> (array['juriva'] || string_to_array(p_key, '.')))
$$;

-- Whether the caller sees a practice's matters, for edge functions.
create or replace function public.juriva_is_open(p_workspace_id uuid) returns boolean language sql stable set search_path = '' as $$
  select coalesce(p_workspace_id = any (app.my_agreement_workspaces()), false)
$$;
select app.offer('public.juriva_is_open(uuid)', 'authenticated');

-- Who hears of something in a practice: the first of these who sees its matters, else an owner. Whoever was responsible and is only a
-- viewer now would never find the notice, and nobody else would get it.
create or replace function app.juriva_first_here(p_workspace_id uuid, variadic p_users uuid[]) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_claims constant text := coalesce(current_setting('request.jwt.claims', true), '');
  v_user_id uuid;
begin
  for v_user_id in
    select user_id from public.workspace_members where workspace_id = p_workspace_id and (user_id = any (p_users) or role = 'owner')
    order by array_position(p_users, user_id), created_at
  loop
    -- The rule that holds on the page, asked for each of them.
    perform set_config('request.jwt.claims', jsonb_build_object('sub', v_user_id, 'role', 'authenticated')::text, true);
    exit when p_workspace_id = any (app.my_agreement_workspaces());
  end loop;
  perform set_config('request.jwt.claims', v_claims, true);
  return v_user_id;
end $$;

-- "M2701-0042": year and month, and a number that goes on counting. One that somebody typed by hand is skipped.
create or replace function app.juriva_next_number(p_workspace_id uuid) returns text language plpgsql security definer set search_path = '' as $$
declare
  v_last int;
  v_number text;
begin
  loop
    insert into app.juriva_numbers as n (workspace_id) values (p_workspace_id)
    on conflict (workspace_id) do update set last = n.last + 1 returning last into v_last;
    v_number := coalesce(app.juriva_setting(p_workspace_id, 'matters.prefix'), '') || to_char(app.workspace_day(p_workspace_id), 'YYMM') || '-'
      || case when v_last < 10000 then lpad(v_last::text, 4, '0') else v_last::text end;
    exit when not exists (select from public.juriva_matters where workspace_id = p_workspace_id and matter_number = v_number);
  end loop;
  return v_number;
end $$;

-- Whether a practice has begun its work. One that deleted its last matter goes on without samples.
create or replace function public.juriva_has_begun(p_workspace_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select p_workspace_id = any (app.my_workspaces('editor')) and (exists (select from public.juriva_matters where workspace_id = p_workspace_id)
    or exists (select from app.juriva_numbers where workspace_id = p_workspace_id))
$$;
select app.offer('public.juriva_has_begun(uuid)', 'authenticated');

create or replace function app.juriva_complete_matter() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.matter_number := nullif(trim(new.matter_number), '');
  if new.matter_number is null then
    new.matter_number := case tg_op when 'UPDATE' then old.matter_number else app.juriva_next_number(new.workspace_id) end;
  end if;
  new.closed_on := case when new.status = 'closed' then coalesce(case tg_op when 'UPDATE' then old.closed_on end, app.workspace_day(new.workspace_id)) end;
  if new.responsible_id is not null and (tg_op = 'INSERT' or new.responsible_id is distinct from old.responsible_id) and not exists (
    select from public.workspace_members where workspace_id = new.workspace_id and user_id = new.responsible_id and role <> 'guest')
  then
    raise exception 'Only people of the workspace can be responsible for a matter.' using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.juriva_tell_of_matter() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'opened', array[new.responsible_id], '{"notice": "A new matter is yours"}');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.status <> old.status then
      perform app.happened(new, 'status_changed', array[new.responsible_id], jsonb_build_object('from', old.status, 'to', new.status));
      -- A client of today weighs more than a former one.
      update public.juriva_parties set checked_at = null where 'closed' in (old.status, new.status) and id in (
        select party_id from public.juriva_conflicts where other_matter_id = new.id and resolved_at is null and waived_at is null);
    end if;
    if new.responsible_id is distinct from old.responsible_id then
      perform app.happened(new, 'assigned', array[new.responsible_id], app.changes(old, new, 'responsible_id') || '{"notice": "A matter is yours now"}');
    end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'matter_number', 'practice_area', 'opened_on'));
  end if;
  return null;
end $$;

-- A matter with everybody in it, all or nothing: without its parties nobody would hear of a conflict.
create or replace function public.juriva_open_matter(p_matter jsonb, p_parties jsonb) returns public.juriva_matters
language plpgsql set search_path = '' as $$
declare v public.juriva_matters;
begin
  if jsonb_array_length(app.list(p_parties)) > 500 then
    raise exception 'These are too many parties at once: at most 500 can be added.' using errcode = 'PT413';
  end if;
  insert into public.juriva_matters (workspace_id, matter_number, title, practice_area, status, description, client_summary, responsible_id, opened_on)
  select workspace_id, matter_number, title, coalesce(practice_area, 'contract'), coalesce(status, 'intake'), description, client_summary, responsible_id,
    coalesce(opened_on, app.workspace_day(workspace_id))
  from jsonb_populate_record(null::public.juriva_matters, p_matter) returning * into v;
  insert into public.juriva_parties (workspace_id, matter_id, name, role, company, email, position)
  select v.workspace_id, v.id, name, coalesce(role, 'client'), company, email, n
  from (select r.*, row_number() over () as n from jsonb_populate_recordset(null::public.juriva_parties, app.list(p_parties)) r) p;
  -- With its client's name, which comes from the parties.
  select * into v from public.juriva_matters where id = v.id;
  return v;
end $$;
select app.offer('public.juriva_open_matter(jsonb,jsonb)', 'authenticated');

-- A party is looked for among those of all matters as soon as its name is known, or another one.
create or replace function app.juriva_complete_party() returns trigger language plpgsql set search_path = '' as $$
begin
  new.name := trim(new.name);
  new.email := nullif(lower(trim(new.email)), '');
  if tg_op = 'INSERT' or (new.name, new.company, new.email, new.role) is distinct from (old.name, old.company, old.email, old.role) then
    new.checked_at := null;
  end if;
  return new;
end $$;

create or replace function app.juriva_follow_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.juriva_matters m set client = c.name
  from (
    select w.matter_id, coalesce((
      select p.name from public.juriva_parties p where p.matter_id = w.matter_id and role = 'client' order by position, created_at, id limit 1), '') as name
    from (select distinct matter_id from changed) w) c
  where m.id = c.matter_id and m.client <> c.name;
  if tg_op = 'UPDATE' and pg_trigger_depth() = 1 then
    -- Who was in conflict with somebody under their former name is looked for again as well.
    update public.juriva_parties set checked_at = null where checked_at is not null and id in (
      select c.party_id from public.juriva_conflicts c join changed w on w.id = c.other_id
      where w.checked_at is null and c.resolved_at is null and c.waived_at is null);
  end if;
  if tg_op <> 'DELETE' then
    perform app.wake_work('juriva-conflicts', now(), jsonb_build_object('workspace_id', workspace_id))
    from (select distinct workspace_id from changed where checked_at is null) w;
  end if;
  return null;
end $$;

-- Whoever is no longer a client here, or never was under this address, doesn't go on reading the matter.
create or replace function app.juriva_close_client_page() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.juriva_client_links l set is_active = false
  where matter_id = old.matter_id and email = lower(trim(old.email)) and is_active and not exists (
    select from public.juriva_parties p where p.matter_id = old.matter_id and p.role = 'client' and lower(trim(p.email)) = l.email);
  return null;
end $$;

create or replace function app.juriva_tell_of_note() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_matter public.juriva_matters;
begin
  select * into v_matter from public.juriva_matters where id = new.matter_id;
  perform app.happened(v_matter, 'noted', app.people_named(v_matter.workspace_id, new.content) || array(
    select user_id from public.juriva_notes where id = new.parent_id), jsonb_build_object(
      'message', left(new.content, 500), 'notice', 'Somebody wrote to you in a matter', 'place', format('matter-detail/%s/notes', v_matter.id)));
  return null;
end $$;

-- What stands behind the matters that are listed: what is next, and what is late. In the order of the ids.
create or replace function public.juriva_matter_states(p_ids uuid[])
returns table (matter_id uuid, next_title text, next_on date, late int, done int, steps int, documents int)
language sql stable set search_path = '' as $$
  select m.id, n.title, n.starts_on, e.late, e.done, e.steps, (select count(*)::int from public.juriva_documents d where d.matter_id = m.id)
  from public.juriva_matters m
  -- What closing a matter settled is neither late nor still to come.
  cross join lateral (select case when m.status = 'closed' then m.closed_on::timestamp else '-infinity' end as settled_at) s
  left join lateral (
    select title, starts_on from public.juriva_events
    where matter_id = m.id and done_at is null and due_at >= now() and created_at >= s.settled_at at time zone zone order by due_at, id limit 1) n on true
  left join lateral (
    select count(*) filter (where done_at is null and due_at < now() and created_at >= s.settled_at at time zone zone)::int as late,
      count(*) filter (where event_type = 'milestone' and done_at is not null)::int as done,
      count(*) filter (where event_type = 'milestone')::int as steps
    from public.juriva_events where matter_id = m.id) e on true
  where m.id = any (p_ids[:500])
$$;
select app.offer('public.juriva_matter_states(uuid[])', 'authenticated');

-- The matters in which somebody of this address or name takes part.
create or replace function public.juriva_find(p_workspace_id uuid, p_words text[])
returns table (id uuid, kind text, title text, detail text) language sql stable set search_path = '' as $$
  with sought as (select array(select '%' || regexp_replace(w, '([\\%_])', '\\\1', 'g') || '%' from unnest(p_words[:8]) w) as patterns)
  (select m.id, 'matter', m.title, concat_ws(' · ', m.matter_number, nullif(m.client, '')) from public.juriva_matters m, sought
    where m.workspace_id = p_workspace_id and concat_ws(' ', m.title, m.matter_number, m.client) ilike all (patterns) order by m.updated_at desc limit 8)
  union all
  (select d.id, 'document', d.title, m.title from sought, public.juriva_documents d left join public.juriva_matters m on m.id = d.matter_id
    where d.workspace_id = p_workspace_id and d.title ilike all (patterns) order by d.updated_at desc limit 6)
  union all
  (select p.matter_id, 'party', p.name, m.title from sought, public.juriva_parties p join public.juriva_matters m on m.id = p.matter_id
    where p.workspace_id = p_workspace_id and concat_ws(' ', p.name, p.company, p.email) ilike all (patterns) order by p.created_at desc limit 6)
$$;
select app.offer('public.juriva_find(uuid,text[])', 'authenticated');

-- All matters by name, for choosing one: [id, title, number, client], the open ones first.
create or replace function public.juriva_matter_names(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(id, title, matter_number, client) order by status = 'closed', title, id), '[]')
  from public.juriva_matters where workspace_id = p_workspace_id
$$;
select app.offer('public.juriva_matter_names(uuid)', 'authenticated');

-- In how many matters each contact takes part: [{id, keys}] with names and addresses in small letters.
create or replace function public.juriva_contact_matters(p_workspace_id uuid, p_contacts jsonb) returns table (id text, matters int)
language sql stable set search_path = '' as $$
  with named as (
    select matter_id, lower(name) as key from public.juriva_parties where workspace_id = p_workspace_id
    union all select matter_id, email from public.juriva_parties where workspace_id = p_workspace_id and email is not null
  )
  select c ->> 'id', count(distinct matter_id)::int
  from jsonb_array_elements(p_contacts) c cross join jsonb_array_elements_text(c -> 'keys') k join named on named.key = k group by 1
$$;
select app.offer('public.juriva_contact_matters(uuid,jsonb)', 'authenticated');
