create or replace function app.my_folders(p_kind text, p_least text) returns text[]
language sql stable set search_path = '' as $$
  select case p_kind
    when 'person' then array[auth.uid()::text]
    when 'workspace' then app.my_workspaces(p_least)::text[]
  end
$$;

-- A bucket for calls of the client library. The first folder of every path says whose it is: a
-- workspace's (members read, editors write) or a person's own. A public bucket is read by anyone
-- who knows the address.
create or replace function app.offer_bucket(p_bucket text, p_kind text, p_public boolean default false) returns void
language plpgsql set search_path = '' as $$
declare
  v record;
begin
  insert into storage.buckets (id, name, public) values (p_bucket, p_bucket, p_public);
  for v in select * from (values
    ('select', 'using', 'viewer'), ('insert', 'with check', 'editor'),
    ('update', 'using', 'editor'), ('delete', 'using', 'editor')
  ) as t (event, clause, least)
  loop
    execute format(
      'create policy %I on storage.objects for %s to authenticated %s (
        bucket_id = %L and split_part(name, ''/'', 1) = any ((select app.my_folders(%L, %L))::text[]))',
      p_bucket || ' ' || v.event, v.event, v.clause, p_bucket, p_kind, v.least
    );
  end loop;
end $$;

-- The backend opens the file of an agreement for its signers, and that of a document for its holder,
-- past the rules of the file itself. So nobody files what isn't theirs to open.
create or replace function app.is_own_agreement_file(p_workspace_id uuid, p_address text) returns boolean
language sql immutable set search_path = '' as $$
  select path = '' or starts_with(path, p_workspace_id || '/')
    -- A step out of the folder, in any of the ways that an address can write it.
    and path !~* '[[:cntrl:]]|(^|[/\\])(\.|%2e){1,2}([/\\?#]|$)'
  from split_part(p_address, '/inkseal-documents/', 2) path
$$;

-- The files that a document shows, as the editor stores them: by three attributes, or by an address alone. Single values
-- are taken, never whole attributes: those may lie in each other by the thousand, and each would be copied with all within.
create or replace function app.files_in(p_document jsonb) returns setof text
language sql immutable set search_path = '' as $$
  with files as (
    select concat_ws('/', workspace #>> '{}', app #>> '{}', key #>> '{}') as path
    from rows from (
      jsonb_path_query(p_document, '$.**.attrs ? (@."data-s3-workspace".type() == "string"
        && @."data-s3-app".type() == "string" && @."data-s3-key".type() == "string")."data-s3-workspace"'),
      jsonb_path_query(p_document, '$.**.attrs ? (@."data-s3-workspace".type() == "string"
        && @."data-s3-app".type() == "string" && @."data-s3-key".type() == "string")."data-s3-app"'),
      jsonb_path_query(p_document, '$.**.attrs ? (@."data-s3-workspace".type() == "string"
        && @."data-s3-app".type() == "string" && @."data-s3-key".type() == "string")."data-s3-key"')
    ) stored (workspace, app, key)
    union all
    select substring(address #>> '{}' from '[0-9a-f-]{36}/(?:editor|jotwell)/[^?#]+') from (
      select jsonb_path_query(p_document, '$.**.attrs.src ? (@.type() == "string")')
      union all select jsonb_path_query(p_document, '$.**.attrs.url ? (@.type() == "string")')
    ) addresses (address)
  )
  select distinct path from files where path ~ '^[^/]+/(editor/(images|videos|audio)|jotwell)/' and length(path) <= 1000
$$;

-- Where the file at an address lies in the suite's own store, read exactly as storedPath.ts reads it: an address
-- that the two read differently would be judged by one file and open another.
create or replace function app.stored_path(p_address text) returns text language sql immutable set search_path = '' as $$
  select coalesce(found[1], found[2])
  from regexp_match(p_address, '/(?:orvane-hub|orvane-storage)/([^?#]+)|//(?:orvane-hub|orvane-storage)\.[^/]+/([^?#]+)') found
$$;

-- Whether the caller may read (or change) stored files, each named by its whole path.
create or replace function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_is_open boolean;
begin
  for v in
    select f.rule, case when p_write then f.writer else f.reader end as least, array_agg(path) as paths,
      array_agg(split_part(path, '/', 1)) as workspaces
    from unnest(p_paths) path
    left join lateral (
      select * from app.file_folders where starts_with(path, split_part(path, '/', 1) || '/' || folder || '/')
      order by length(folder) desc limit 1) f on true
    group by 1, 2
  loop
    if v.rule is null or not v.workspaces <@ app.my_workspaces(v.least)::text[] then return false; end if;
    execute format('select %s($1, $2)', v.rule) into v_is_open using v.paths, p_write;
    if v_is_open is not true then return false; end if;
  end loop;
  return true;
end $$;
select app.offer('public.may_use_files(text[],boolean)', 'authenticated');

-- Opens a folder of stored files, "<workspace>/<folder>/…", to people with a role in the workspace, as far as a
-- function of its app agrees: that gets the paths, and whether they would be changed. The innermost folder decides,
-- and one that nobody opened stays closed.
create or replace function app.open_folder(p_folder text, p_rule text, p_reader text default 'viewer', p_writer text default 'editor')
returns void language plpgsql set search_path = '' as $$
begin
  -- A rule that isn't there would close the folder without a word.
  perform format('%s(text[],boolean)', p_rule)::regprocedure;
  insert into app.file_folders (folder, rule, reader, writer) values (p_folder, p_rule, p_reader, p_writer);
end $$;
