-- Gives all tickets that carry a tag another one in its place, closed ones too. No history tells of it for each.
create or replace function app.assistra_replace_tag(p_workspace_id uuid, p_from text, p_to text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform set_config('app.is_quiet', 'on', true);
  update public.assistra_tickets
  set tags = case when p_to = any (tags) then array_remove(tags, p_from) else array_remove(tags, p_from) || p_to end
  where workspace_id = p_workspace_id and p_from = any (tags);
  perform set_config('app.is_quiet', '', true);
end $$;

create or replace function public.assistra_merge_tag(p_source_id uuid, p_target_name text) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_tags;
begin
  select * into v from public.assistra_tags where id = p_source_id for update;
  perform app.assistra_require(v.workspace_id, 'editor');
  if trim(p_target_name) in (v.name, '') then
    raise exception 'A tag can’t be merged into itself.' using errcode = 'PT422';
  end if;
  perform app.assistra_replace_tag(v.workspace_id, v.name, trim(p_target_name));
  delete from public.assistra_tags where id = v.id;
end $$;
select app.offer('public.assistra_merge_tag(uuid,text)', 'authenticated');

create or replace function public.assistra_rename_tag(p_id uuid, p_name text) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_tags;
begin
  select * into v from public.assistra_tags where id = p_id for update;
  perform app.assistra_require(v.workspace_id, 'editor');
  if trim(p_name) = v.name then return; end if;
  if exists (select from public.assistra_tags where workspace_id = v.workspace_id and name = trim(p_name)) then
    raise exception 'There is a tag of this name already. Merge the two instead.' using errcode = 'PT409';
  end if;
  update public.assistra_tags set name = trim(p_name) where id = p_id;
end $$;
select app.offer('public.assistra_rename_tag(uuid,text)', 'authenticated');

-- Whichever way a tag gets another name, its tickets have it too.
create or replace function app.assistra_follow_tag() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.assistra_replace_tag(new.workspace_id, old.name, new.name);
  return null;
end $$;
