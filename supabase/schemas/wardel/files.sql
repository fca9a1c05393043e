-- Where the files of the suite's own store are counted, by the app that keeps them.
create or replace function app.file_area(p_bucket text, p_folder text) returns text language sql immutable set search_path = '' as $$
  select case when p_bucket not like 'orvane-%' then p_bucket else coalesce(
    jsonb_build_object('editor', 'block-images', 'jotwell', 'block-images', 'glyphen', 'custom-icons', 'deckora', 'deckora-images',
      'sharewick', 'sharewick-documents', 'postara', 'postara-attachments') ->> p_folder,
    nullif(p_folder, ''), p_bucket) end
$$;

-- Files lie in the backend's own store, which has a row for each, or in one outside, of which only our notes tell.
create or replace function app.has_own_store() returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from storage.objects where bucket_id like 'orvane-%')
$$;

-- All stored files: those that the database keeps rows of, and those that went to an outside store.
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

-- The folders that hold them. There are few, so what a file belongs to is found out once for each.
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

-- The files of an area by what is nobody's secret: when they came and how large they are.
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

-- Those whose workspace is gone, in one area or of one workspace.
create or replace function public.orphaned_files(p_area text default null, p_workspace_id uuid default null) returns table (bucket text, path text)
language sql stable security definer set search_path = '' as $$
  select f.bucket, f.path from app.stored_files() f join app.stored_folders() d using (bucket, owner, folder)
  where d.is_orphan and (d.area = p_area or d.owner = p_workspace_id::text) order by f.path limit 500
$$;
select app.offer('public.orphaned_files(text,uuid)', 'service_role');

-- A workspace takes its files along.
create or replace function app.remove_files() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('workspace-files', jsonb_build_object('workspace_id', old.id), now(), old.id::text);
  return null;
end $$;

create or replace function public.forget_uploads(p_paths text[]) returns void language sql security definer set search_path = '' as $$
  delete from public.stored_uploads where path = any (p_paths)
$$;
select app.offer('public.forget_uploads(text[])', 'service_role');

-- Whether a kind of file is on a list such as "image/*, application/pdf, .docx".
create or replace function app.is_allowed_type(p_allowed text, p_path text, p_type text) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(bool_or(case
    when entry like '.%' then lower(p_path) like '%' || replace(replace(entry, '_', '\_'), '%', '')
    when entry like '%/*' then starts_with(lower(p_type), left(entry, -1))
    else split_part(lower(p_type), ';', 1) = entry end), true)
  from unnest(string_to_array(lower(p_allowed), ',')) e, trim(e) entry where entry <> ''
$$;

-- Notes whose file is about to be stored, unless the rules for files speak against it.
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
