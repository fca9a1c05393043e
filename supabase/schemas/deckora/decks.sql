-- Presentations: decks, what is kept and said of them, and who sees them.

-- A deck's own folder of pictures, "<workspace>/deckora/images/<deck>/…": its link shows those and no others. A template
-- has one, too, for its owner alone: it outlives the deck from which it was made.
create or replace function app.deckora_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.deckora_presentations d
      on d.id = app.as_id(split_part(path, '/', 4)) and d.workspace_id = app.as_id(split_part(path, '/', 1))
    left join public.deckora_user_templates t on t.id = app.as_id(split_part(path, '/', 4)) and t.user_id = auth.uid()
    where d.id is null and t.id is null or split_part(path, '/', 3) <> 'images')
$$;

create or replace function app.deckora_tell_of_deck() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif (old.deleted_at is null) <> (new.deleted_at is null) then
    perform app.happened(new, case when new.deleted_at is null then 'brought_back' else 'deleted' end);
  else
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title'));
  end if;
  return null;
end $$;

create or replace function app.deckora_tell_of_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_deck public.deckora_presentations;
begin
  select * into v_deck from public.deckora_presentations where id = new.presentation_id;
  perform app.happened(v_deck, 'commented', array(
    select v_deck.created_by union select user_id from public.deckora_comments where slide_id = new.slide_id
    union select unnest(app.people_named(v_deck.workspace_id, new.content))),
    jsonb_build_object('message', left(new.content, 500), 'place', 'decks/' || v_deck.id || '?slide=' || new.slide_id));
  return null;
end $$;

-- The first slide of each deck, for the list.
create or replace function public.deckora_covers(p_workspace_id uuid) returns setof public.deckora_slides
language sql stable set search_path = '' as $$
  select s.* from public.deckora_presentations d
  cross join lateral (
    select * from public.deckora_slides where presentation_id = d.id order by position, id limit 1) s
  where d.workspace_id = p_workspace_id and d.deleted_at is null
  order by d.updated_at desc limit 300
$$;
select app.offer('public.deckora_covers(uuid)', 'authenticated');

-- What is kept of a deck, without what the database notes by itself.
create or replace function app.deckora_slides_of(p_presentation_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'position', position, 'elements', elements, 'background', background,
    'transition', transition, 'notes', notes) order by position, id), '[]')
  from public.deckora_slides where presentation_id = p_presentation_id
$$;

-- Versions are counted for each deck, one after the other.
create or replace function public.deckora_save_version(p_presentation_id uuid, p_label text default null) returns jsonb
language plpgsql set search_path = '' as $$
declare v_version public.deckora_versions;
begin
  perform from public.deckora_presentations where id = p_presentation_id for update;
  if not found then raise exception 'You may not change this presentation.' using errcode = '42501'; end if;
  insert into public.deckora_versions (presentation_id, version_number, label, theme, slides_snapshot)
  select d.id, n, coalesce(nullif(trim(p_label), ''), 'Version ' || n), d.theme, app.deckora_slides_of(d.id)
  from public.deckora_presentations d,
    (select coalesce(max(version_number), 0) + 1 as n from public.deckora_versions where presentation_id = p_presentation_id) c
  where d.id = p_presentation_id
  returning * into v_version;
  return jsonb_build_object('id', v_version.id, 'version_number', v_version.version_number, 'label', v_version.label);
end $$;
select app.offer('public.deckora_save_version(uuid,text)', 'authenticated');

-- Brings a deck back to a version. What stood there until now is kept as one first. Slides keep their ids, and with them
-- what was said about them.
create or replace function public.deckora_restore(p_version_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_version public.deckora_versions;
  v_kept uuid;
begin
  select * into v_version from public.deckora_versions where id = p_version_id;
  if not found then raise exception 'This version is gone.' using errcode = '42501'; end if;
  if v_version.slides_snapshot = '[]' then raise exception 'Version snapshot is empty' using errcode = '22023'; end if;
  v_kept := (public.deckora_save_version(v_version.presentation_id, 'Before “' || left(v_version.label, 150) || '” was restored') ->> 'id')::uuid;
  delete from public.deckora_slides where presentation_id = v_version.presentation_id
    and id not in (select (s ->> 'id')::uuid from jsonb_array_elements(v_version.slides_snapshot) s);
  insert into public.deckora_slides as t (id, presentation_id, position, elements, background, transition, notes)
  select (s ->> 'id')::uuid, v_version.presentation_id, coalesce((s ->> 'position')::double precision, n - 1),
    coalesce(s -> 'elements', '[]'), nullif(s -> 'background', 'null'), coalesce(s ->> 'transition', 'none'), coalesce(s ->> 'notes', '')
  from jsonb_array_elements(v_version.slides_snapshot) with ordinality i (s, n)
  on conflict (id) do update set (position, elements, background, transition, notes)
    = (excluded.position, excluded.elements, excluded.background, excluded.transition, excluded.notes)
  where t.presentation_id = v_version.presentation_id
    and (t.position, t.elements, t.background, t.transition, t.notes)
      is distinct from (excluded.position, excluded.elements, excluded.background, excluded.transition, excluded.notes);
  if v_version.theme is not null then
    update public.deckora_presentations set theme = v_version.theme
    where id = v_version.presentation_id and theme is distinct from v_version.theme;
  end if;
  return v_kept;
end $$;
select app.offer('public.deckora_restore(uuid)', 'authenticated');

-- What a link shows: the slides and whose they are, and neither notes nor any person's name.
create or replace function public.deckora_shown_deck(p_presentation_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', d.id, 'workspace_id', d.workspace_id, 'title', d.title,
    'company', app.company_name(d.workspace_id), 'theme', d.theme, 'slides', (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'elements', elements, 'background', background, 'transition', transition)
      order by position, id), '[]')
    from public.deckora_slides where presentation_id = d.id))
  from public.deckora_presentations d where d.id = p_presentation_id and d.deleted_at is null
$$;
select app.offer('public.deckora_shown_deck(uuid)', 'service_role');

-- A link for one person says nothing before they have proved who they are.
create or replace function public.deckora_introduce(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', d.title, 'company', app.company_name(d.workspace_id))
  from app.working_link('deck', p_token) link join public.deckora_presentations d on d.id = (link ->> 'presentation_id')::uuid
  where link ->> 'email' is null and d.deleted_at is null
$$;
select app.offer('public.deckora_introduce(text)', 'service_role');

-- Somebody outside says something. The address was proved by a code.
create or replace function public.deckora_comment_by_link(p_share_id uuid, p_slide_id uuid, p_content text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.deckora_comments (presentation_id, slide_id, user_id, author_email, content)
  select s.presentation_id, l.id, null, h.email, p_content
  from public.deckora_shares h join public.deckora_slides l on l.presentation_id = h.presentation_id and l.id = p_slide_id
    cross join lateral (select h.presentation_id) s
  where h.id = p_share_id and h.is_active and h.permission = 'comment' and h.email is not null
    and (select count(*) from public.deckora_comments c where c.presentation_id = h.presentation_id and c.author_email = h.email
      and c.created_at > now() - interval '1 hour') < 60;
  if not found then raise exception 'This comment can’t be taken.' using errcode = '42501'; end if;
end $$;
select app.offer('public.deckora_comment_by_link(uuid,uuid,text)', 'service_role');

-- Deleted decks can come back for a day. Then they go with all that belongs to them.
create or replace function public.deckora_care() returns void language sql security definer set search_path = '' as $$
  delete from public.deckora_presentations where id in (
    select id from public.deckora_presentations where deleted_at < now() - interval '1 day' order by deleted_at limit 20)
$$;
select app.offer('public.deckora_care()', 'service_role');

create or replace function app.deckora_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('deckora-care', '{}', date_trunc('hour', now()) + interval '1 hour 40 minutes', 'decks ' || date_trunc('hour', now()))
$$;

-- A deck that is gone leaves its pictures behind, which are in a folder of its own.
create or replace function app.deckora_remove_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('deckora-remove-files', jsonb_build_object('paths', array_agg(path)))
  from (
    select path, (row_number() over () - 1) / 200 as part from public.stored_uploads
    where starts_with(path, old.workspace_id || '/deckora/') and split_part(path, '/', 4) = old.id::text
  ) p
  group by part;
  return null;
end $$;

-- The same of a template, which knows its pictures by its slides alone.
create or replace function app.deckora_remove_template_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('deckora-remove-files', jsonb_build_object('paths', array_agg(path)))
  from public.stored_uploads
  where path = any (array(
    select named[1] from regexp_matches(old.slides::text, '([0-9a-f-]{36}/deckora/images/' || old.id || '/[\w.-]+)', 'g') named))
    -- Whoever gave it the id of a deck removes nothing of that.
    and not exists (select from public.deckora_presentations where id = old.id)
  having count(*) > 0;
  return null;
end $$;
