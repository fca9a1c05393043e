-- Makes a theme the look of its workspace, in place of the one before; null gives back the suite's.
create or replace function public.apply_theme(p_workspace_id uuid, p_theme_id uuid) returns void
language plpgsql set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins decide how this workspace looks.' using errcode = '42501';
  end if;
  update public.huewell_themes set is_applied = false where workspace_id = p_workspace_id and is_applied;
  if p_theme_id is null then return; end if;
  update public.huewell_themes set is_applied = true where workspace_id = p_workspace_id and id = p_theme_id;
  if not found then
    raise exception 'This theme is no longer there.' using errcode = 'P0002';
  end if;
end $$;
select app.offer('public.apply_theme(uuid,uuid)', 'authenticated');
