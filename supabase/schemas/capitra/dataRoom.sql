-- The data room: files of a round, the links by which investors open it, and what they read.

-- Whose link it is, as long as they and their round are there. All three belong to one workspace: a link is made with any id.
create or replace function app.capitra_reader(p_link public.capitra_room_links) returns public.capitra_investors
language sql stable security definer set search_path = '' as $$
  select i from public.capitra_investors i join public.capitra_rounds r on r.id = p_link.round_id and r.workspace_id = i.workspace_id
  where i.id = p_link.investor_id and i.workspace_id = p_link.workspace_id and i.deleted_at is null and r.deleted_at is null
$$;

-- What one investor may open. Nothing else is named to them.
create or replace function app.capitra_room_documents(p_link public.capitra_room_links) returns setof public.capitra_documents
language sql stable security definer set search_path = '' as $$
  select d.* from public.capitra_documents d
  where d.round_id = p_link.round_id and d.workspace_id = p_link.workspace_id
    and (d.access_level = 'all' or p_link.investor_id = any (d.allowed_investor_ids))
    and (app.capitra_reader(p_link)).id is not null
$$;

-- A file on request opens to those whom somebody let in.
create or replace function app.capitra_may_open(p_link public.capitra_room_links, p_document public.capitra_documents) returns boolean
language sql stable security definer set search_path = '' as $$
  select p_document.access <> 'request' or exists (
    select from public.capitra_room_requests
    where document_id = p_document.id and investor_id = p_link.investor_id and status = 'granted')
$$;

create or replace function public.capitra_open_room(p_link_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_room_links;
  v_round public.capitra_rounds;
  v_reader public.capitra_investors;
begin
  select * into strict v from public.capitra_room_links where id = p_link_id;
  v_reader := app.capitra_reader(v);
  if v_reader.id is null then raise exception 'This data room is closed.' using errcode = 'PT410'; end if;
  select * into strict v_round from public.capitra_rounds where id = v.round_id;
  update public.capitra_room_links set opened_at = coalesce(opened_at, now()) where id = v.id;
  return jsonb_build_object(
    'company', coalesce(nullif(v_round.details ->> 'company', ''), (select name from public.workspaces where id = v.workspace_id)),
    'round', v_round.name,
    'reader', v_reader.name,
    'documents', (
      select coalesce(jsonb_agg(jsonb_build_object('id', d.id, 'name', d.name, 'category', d.category, 'size', d.file_size,
        'version', d.version, 'access', d.access, 'is_open', app.capitra_may_open(v, d),
        -- Refused ones, too: to ask once more would reach nobody.
        'is_asked', exists (select from public.capitra_room_requests where document_id = d.id and investor_id = v.investor_id))
        order by d.category, d.name, d.id), '[]')
      from app.capitra_room_documents(v) d));
end $$;
select app.offer('public.capitra_open_room(uuid)', 'service_role');

-- The file behind a document, if this link may open it, and a line in the log. Null where it isn't meant for them.
create or replace function public.capitra_open_document(p_link_id uuid, p_document_id uuid, p_action text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id;
  if v.id is null or not app.capitra_may_open(v_link, v) then return null; end if;
  select * into strict v_investor from public.capitra_investors where id = v_link.investor_id;
  -- A new version is another text, which they haven't read yet.
  v_is_first := not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and coalesce(version, 1) = v.version);
  -- Whoever loads a page again and again reads it once.
  if not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and action = p_action
      and version = v.version and created_at > now() - interval '10 minutes')
  then
    insert into public.capitra_room_visits (workspace_id, round_id, document_id, version, investor_id, link_id, action)
    values (v.workspace_id, v.round_id, v.id, v.version, v_investor.id, v_link.id, p_action);
  end if;
  if v_is_first then
    perform app.happened(v_investor, 'document_viewed', array[app.first_here(v.workspace_id, v_link.created_by)],
      jsonb_build_object('by', v_investor.name, 'notice', format('%s opened “%s”', v_investor.name, v.name) || case when v.version > 1 then format(', version %s', v.version) else '' end,
        'document', v.name));
  end if;
  return jsonb_build_object('path', v.workspace_id || '/capitra/' || v.file_key, 'file_name', v.file_name, 'file_type', v.file_type,
    'access', v.access, 'reader', v_investor.name, 'email', v_investor.email);
end $$;
select app.offer('public.capitra_open_document(uuid,uuid,text)', 'service_role');

-- Two colleagues who upload at one moment make two versions.
create or replace function app.capitra_count_version() returns trigger language plpgsql set search_path = '' as $$
begin
  new.version := old.version + (new.file_key <> old.file_key)::int;
  return new;
end $$;

create or replace function public.capitra_ask_for_document(p_link_id uuid, p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id and d.access = 'request';
  if v.id is null then return; end if;
  -- A "no" stands until somebody changes it.
  insert into public.capitra_room_requests (workspace_id, round_id, document_id, investor_id)
  values (v.workspace_id, v.round_id, v.id, v_link.investor_id) on conflict (document_id, investor_id) do nothing;
  if found then
    perform app.notify(i, 'document_asked', array[app.first_here(v.workspace_id, v_link.created_by), v.created_by], jsonb_build_object(
      'notice', format('%s asks for “%s”', i.name, v.name), 'place', 'dataroom/access'))
    from public.capitra_investors i where i.id = v_link.investor_id;
  end if;
end $$;
select app.offer('public.capitra_ask_for_document(uuid,uuid)', 'service_role');

-- The room's files are for those who may read its rounds.
create or replace function app.capitra_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from unnest(p_paths) p where split_part(p, '/', 1) = any (app.my_reduced_workspaces()::text[]))
$$;

-- The link that works for an investor, or a new one: for whoever writes to them.
create or replace function public.capitra_room_link(p_investor_id uuid, p_author_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare v_token text;
begin
  select token into v_token from public.capitra_room_links
  where investor_id = p_investor_id and is_active and coalesce(expires_at > now() + interval '1 day', true) order by created_at desc limit 1;
  if v_token is null then
    insert into public.capitra_room_links (workspace_id, round_id, investor_id, created_by, expires_at)
    select workspace_id, round_id, id, p_author_id, now() + interval '90 days' from public.capitra_investors where id = p_investor_id
    returning token into v_token;
  end if;
  return v_token;
end $$;
select app.offer('public.capitra_room_link(uuid,uuid)', 'service_role');

-- The address of an investor's room, for those who write to them: whoever has it reads and asks in the investor's name.
create or replace function public.capitra_room_token(p_link_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select token from public.capitra_room_links
  where id = p_link_id and workspace_id = any (app.my_workspaces('editor')) and workspace_id <> all (app.my_reduced_workspaces())
$$;
select app.offer('public.capitra_room_token(uuid)', 'authenticated');

-- Who let an investor in, or didn't.
create or replace function app.capitra_sign_answer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.decided_by := auth.uid();
  new.decided_at := now();
  return new;
end $$;
