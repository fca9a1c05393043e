-- Gives a tag another name wherever it stands, or takes it away without one. A name that exists already
-- takes over the agreements of both.
create or replace function public.inkseal_rename_tag(p_workspace_id uuid, p_name text, p_new_name text) returns void
language plpgsql set search_path = '' as $$
declare v_new text := nullif(trim(p_new_name), '');
begin
  if v_new = p_name then return; end if;
  perform public.rename_tag('inkseal_documents', p_workspace_id, p_name, p_new_name);
  if v_new is null or exists (
    select from public.inkseal_tags where workspace_id = p_workspace_id and name = v_new) then
    delete from public.inkseal_tags where workspace_id = p_workspace_id and name = p_name;
  else
    update public.inkseal_tags set name = v_new where workspace_id = p_workspace_id and name = p_name;
  end if;
end $$;
select app.offer('public.inkseal_rename_tag(uuid,text,text)', 'authenticated');

-- The folder for what is put away, made when it is first needed.
create or replace function public.inkseal_archive(p_document_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_document public.inkseal_documents;
  v_folder_id uuid;
begin
  select * into v_document from public.inkseal_documents where id = p_document_id;
  perform from public.workspaces where id = v_document.workspace_id for no key update;
  select id into v_folder_id from public.inkseal_folders
  where workspace_id = v_document.workspace_id and name = 'Archive' and parent_id is null order by created_at limit 1;
  if v_folder_id is null then
    insert into public.inkseal_folders (workspace_id, name, position)
    select v_document.workspace_id, 'Archive', coalesce(max(position) + 1, 0) from public.inkseal_folders
    where workspace_id = v_document.workspace_id returning id into v_folder_id;
  end if;
  update public.inkseal_documents set folder_id = v_folder_id
  where id = p_document_id and folder_id is distinct from v_folder_id;
  return found;
end $$;
select app.offer('public.inkseal_archive(uuid)', 'service_role');
