-- Workbooks that a workspace begins with say that their rows are invented. One that is given another name
-- has become somebody's own.
alter table public.sheets add column is_sample boolean not null default false;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function add_sheet(uuid,text,text,text,jsonb);

create or replace function public.add_sheet(
  p_workspace_id uuid, p_name text, p_icon text default null, p_sidebar_section text default null, p_tabs jsonb default '[]',
  p_is_sample boolean default false
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_tab jsonb;
  v_position integer := -1;
  v_failed jsonb := '{}';
begin
  perform public.open_sheets(p_workspace_id);
  insert into public.sheets (workspace_id, name, icon, sidebar_section, is_sample)
  values (p_workspace_id, p_name, p_icon, p_sidebar_section, p_is_sample) returning id into v_id;
  for v_tab in select value from jsonb_array_elements(p_tabs) loop
    v_position := v_position + 1;
    begin
      perform public.add_sheet_tab(v_id, v_tab ->> 'name', v_position,
        v_tab -> 'properties', v_tab -> 'rows', v_tab -> 'views');
    exception when others then
      v_failed := v_failed || jsonb_build_object(v_tab ->> 'name', sqlerrm);
      if (select count(*) from jsonb_object_keys(v_failed)) = jsonb_array_length(p_tabs) then raise; end if;
    end;
  end loop;
  return jsonb_build_object('id', v_id, 'failed', v_failed);
end $$;

select app.offer('public.add_sheet(uuid,text,text,text,jsonb,boolean)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
