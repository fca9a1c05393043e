-- Boards, and what stands on them.

-- A board's own folder of pictures, "<workspace>/slatewell/images/<board>/…": its link shows those and no others.
create or replace function app.slatewell_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.slatewell_boards b
      on b.id = app.as_id(split_part(path, '/', 4)) and b.workspace_id = app.as_id(split_part(path, '/', 1))
    where b.id is null or split_part(path, '/', 3) not in ('images', 'thumbnails'))
$$;

-- What a board's link is called: its title as it was then, and the beginning of its id. It stays the same, also while
-- the link is closed. Nobody chooses one, or a link that somebody once shared could lead elsewhere.
create or replace function app.slatewell_name_link() returns trigger language plpgsql set search_path = '' as $$
declare
  v_words constant text := regexp_replace(regexp_replace(lower(new.title), '[^a-z0-9]+', '-', 'g'), '^-|-$', '', 'g');
  v_length int := 8;
begin
  if tg_op = 'UPDATE' then new.public_slug := old.public_slug; else new.public_slug := null; end if;
  if not new.is_public or new.public_slug is not null then return new; end if;
  loop
    new.public_slug := left(v_words, 40) || '-' || left(new.id::text, v_length);
    exit when v_length >= 36 or not exists (select from public.slatewell_boards where public_slug = new.public_slug);
    v_length := v_length + 5;
  end loop;
  return new;
end $$;

create or replace function app.slatewell_tell_of_board() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif (old.deleted_at is null) <> (new.deleted_at is null) then
    perform app.happened(new, case when new.deleted_at is null then 'brought_back' else 'deleted' end);
  elsif old.is_public <> new.is_public then
    perform app.happened(new, case when new.is_public then 'shared' else 'link_closed' end);
  else
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title'));
  end if;
  return null;
end $$;

create or replace function app.slatewell_place_reply() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.board_id := (select board_id from public.slatewell_comments where id = new.comment_id);
  return new;
end $$;

create or replace function app.slatewell_tell_of_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_comment public.slatewell_comments;
  v_board public.slatewell_boards;
begin
  select * into v_comment from public.slatewell_comments
  where id = app.as_id(coalesce(to_jsonb(new) ->> 'comment_id', new.id::text));
  select * into v_board from public.slatewell_boards where id = v_comment.board_id;
  perform app.happened(v_board, 'commented', array(
    select v_board.created_by union select v_comment.author_id
    union select author_id from public.slatewell_comment_replies where comment_id = v_comment.id
    union select unnest(app.people_named(v_board.workspace_id, new.text))),
    jsonb_build_object('message', left(new.text, 500), 'place', 'boards/' || v_board.id || '?comment=' || v_comment.id));
  return null;
end $$;

-- What a board's link shows: what is drawn and whose it is, and no person's name.
create or replace function public.slatewell_shown_board(p_slug text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'id', b.id, 'workspace_id', b.workspace_id, 'title', b.title, 'company', app.company_name(b.workspace_id),
    'background', b.background, 'is_sketchy', b.is_sketchy,
    'elements', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'type', type, 'x', x, 'y', y, 'width', width, 'height', height,
        'rotation', rotation, 'style', style, 'content', content - 'tags') order by z_index, id), '[]')
      from public.slatewell_elements where board_id = b.id and is_visible),
    'connectors', (
      select coalesce(jsonb_agg(to_jsonb(c) - 'board_id' - 'created_at' order by created_at, id), '[]')
      from public.slatewell_connectors c where board_id = b.id))
  from public.slatewell_boards b
  where b.public_slug = p_slug and b.is_public and b.deleted_at is null and coalesce(b.public_until > now(), true)
$$;
select app.offer('public.slatewell_shown_board(text)', 'service_role');

create or replace function public.slatewell_introduce(p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', title, 'company', app.company_name(workspace_id)) from public.slatewell_boards
  where public_slug = p_slug and is_public and deleted_at is null and coalesce(public_until > now(), true)
$$;
select app.offer('public.slatewell_introduce(text)', 'service_role');

-- Brings a board back to a snapshot. What stood there until then is kept as one first.
create or replace function public.slatewell_restore(p_snapshot_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_board_id constant uuid := (select board_id from public.slatewell_snapshots where id = p_snapshot_id);
  v_elements public.slatewell_elements[];
  v_connectors public.slatewell_connectors[];
  v_kept uuid;
begin
  -- Nobody comes in between.
  perform from public.slatewell_boards where id = v_board_id for update;
  if not found then raise exception 'You may not change this board, or the snapshot is gone.' using errcode = '42501'; end if;
  insert into public.slatewell_snapshots (board_id, name, snapshot_data)
  select v_board_id, 'Before “' || left(name, 150) || '” was restored', jsonb_build_object(
    'elements', (select coalesce(jsonb_agg(to_jsonb(e) - '{created_at,updated_at}'::text[] order by z_index, id), '[]')
      from public.slatewell_elements e where board_id = v_board_id),
    'connectors', (select coalesce(jsonb_agg(to_jsonb(c) order by created_at, id), '[]')
      from public.slatewell_connectors c where board_id = v_board_id))
  from public.slatewell_snapshots where id = p_snapshot_id
  returning id into v_kept;

  select array(select e from jsonb_populate_recordset(null::public.slatewell_elements, snapshot_data -> 'elements') e),
    array(select c from jsonb_populate_recordset(null::public.slatewell_connectors, snapshot_data -> 'connectors') c)
  into v_elements, v_connectors from public.slatewell_snapshots where id = p_snapshot_id;
  delete from public.slatewell_elements where board_id = v_board_id and id not in (select id from unnest(v_elements));
  delete from public.slatewell_connectors where board_id = v_board_id and id not in (select id from unnest(v_connectors));
  insert into public.slatewell_elements as e
    (id, board_id, type, x, y, width, height, rotation, style, content, z_index, parent_id, group_id, is_locked, is_visible)
  select id, v_board_id, type, x, y, width, height, coalesce(rotation, 0), coalesce(style, '{}'), coalesce(content, '{}'), coalesce(z_index, 1),
    parent_id, group_id, coalesce(is_locked, false), coalesce(is_visible, true)
  from unnest(v_elements)
  on conflict (id) do update set (type, x, y, width, height, rotation, style, content, z_index, parent_id, group_id, is_locked, is_visible)
    = (excluded.type, excluded.x, excluded.y, excluded.width, excluded.height, excluded.rotation, excluded.style, excluded.content,
      excluded.z_index, excluded.parent_id, excluded.group_id, excluded.is_locked, excluded.is_visible)
  where (e.type, e.x, e.y, e.width, e.height, e.rotation, e.style, e.content, e.z_index, e.parent_id, e.group_id, e.is_locked, e.is_visible)
    is distinct from (excluded.type, excluded.x, excluded.y, excluded.width, excluded.height, excluded.rotation, excluded.style, excluded.content,
      excluded.z_index, excluded.parent_id, excluded.group_id, excluded.is_locked, excluded.is_visible);
  insert into public.slatewell_connectors as c
    (id, board_id, from_element_id, to_element_id, from_port, to_port, style, color, stroke_width, label, start_arrow, end_arrow, waypoints, show_label)
  select id, v_board_id, from_element_id, to_element_id, from_port, to_port, style, color, stroke_width, label, start_arrow, end_arrow,
    coalesce(waypoints, '[]'), show_label
  from unnest(v_connectors)
  on conflict (id) do update set (from_element_id, to_element_id, from_port, to_port, style, color, stroke_width, label, start_arrow, end_arrow,
    waypoints, show_label) = (excluded.from_element_id, excluded.to_element_id, excluded.from_port, excluded.to_port, excluded.style, excluded.color,
    excluded.stroke_width, excluded.label, excluded.start_arrow, excluded.end_arrow, excluded.waypoints, excluded.show_label)
  where to_jsonb(c) - 'created_at' <> to_jsonb(excluded) - 'created_at';
  return v_kept;
end $$;
select app.offer('public.slatewell_restore(uuid)', 'authenticated');

-- Deleted boards can come back for a day. Then they go with all that belongs to them, and so does what was given to
-- elements that nobody brought back.
create or replace function public.slatewell_care() returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.slatewell_boards where id in (
    select id from public.slatewell_boards where deleted_at < now() - interval '1 day' order by deleted_at limit 20);
  delete from public.slatewell_element_reactions r where created_at < now() - interval '1 day' and id in (
    select r.id from public.slatewell_element_reactions r left join public.slatewell_elements e on e.id = r.element_id
    where e.id is null and r.created_at < now() - interval '1 day' limit 5000);
end $$;
select app.offer('public.slatewell_care()', 'service_role');

create or replace function app.slatewell_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('slatewell-care', '{}', date_trunc('hour', now()) + interval '1 hour 35 minutes', 'boards ' || date_trunc('hour', now()))
$$;

-- A board that is gone leaves its pictures behind, which are in a folder of its own.
create or replace function app.slatewell_remove_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('slatewell-remove-files', jsonb_build_object('paths', array_agg(path)))
  from (
    select path, (row_number() over () - 1) / 200 as part from public.stored_uploads
    where starts_with(path, old.workspace_id || '/slatewell/') and split_part(path, '/', 4) = old.id::text
  ) p
  group by part;
  return null;
end $$;
