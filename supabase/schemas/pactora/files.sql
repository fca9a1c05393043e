-- All files of the workspace's contracts, the latest first, with what they belong to.
create or replace function public.pactora_files(p_workspace_id uuid, p_search text default '', p_before timestamptz default null)
returns table (id uuid, file_name text, file_type text, file_size bigint, file_key text, kind text, created_at timestamptz, contract_id uuid,
  contract_title text)
language sql stable set search_path = '' as $$
  select f.id, f.file_name, f.file_type, f.file_size, f.file_key, f.kind, f.created_at, c.id, c.title
  from public.pactora_attachments f join public.pactora_contracts c on c.id = f.contract_id
  where c.workspace_id = p_workspace_id and (p_before is null or f.created_at < p_before)
    and concat_ws(' ', f.file_name, c.title) ilike '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%'
  order by f.created_at desc, f.id limit 100
$$;
select app.offer('public.pactora_files(uuid,text,timestamp with time zone)', 'authenticated');

-- How many there are of each type and ending, and how large they are, for the page to sort into kinds.
create or replace function public.pactora_file_figures(p_workspace_id uuid)
returns table (file_type text, ending text, files bigint, size numeric) language sql stable set search_path = '' as $$
  select f.file_type, lower(substring(f.file_name from '[^.]*$')), count(*), coalesce(sum(f.file_size), 0)
  from public.pactora_attachments f join public.pactora_contracts c on c.id = f.contract_id
  where c.workspace_id = p_workspace_id group by 1, 2
$$;
select app.offer('public.pactora_file_figures(uuid)', 'authenticated');
