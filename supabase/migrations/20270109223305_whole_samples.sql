-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.fill_sheets(p_workspace_id uuid, p_sheets jsonb, p_only_new boolean default false) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_is_new constant boolean := public.open_sheets(p_workspace_id);
  v jsonb;
  v_failed jsonb := '{}';
begin
  if p_only_new and not v_is_new then return null; end if;
  for v in select value from jsonb_array_elements(p_sheets) loop
    begin
      perform public.add_sheet(p_workspace_id, v ->> 'name', v ->> 'icon', v ->> 'section', v -> 'tabs', true);
    exception when others then
      v_failed := v_failed || jsonb_build_object(v ->> 'name', sqlerrm);
    end;
  end loop;
  return v_failed;
end $$;

select app.offer('public.fill_sheets(uuid,jsonb,boolean)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
