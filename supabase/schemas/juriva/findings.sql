-- What a reading of a document found, as it stood when it was read. The server has seen each quoted passage there. A reading goes
-- on in steps, and each takes the place of what was found for the same before: one that is broken off loses nothing. The last step
-- names all that was read for; what was found for anything else goes.
create or replace function public.juriva_keep_findings(p_document_id uuid, p_reader uuid, p_findings jsonb, p_read_for text[] default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.juriva_documents;
begin
  select * into v from public.juriva_documents where id = p_document_id for update;
  delete from public.juriva_findings where document_id = v.id
    and (requirement <> all (p_read_for) or requirement in (select f ->> 'requirement' from jsonb_array_elements(p_findings) f));
  insert into public.juriva_findings (workspace_id, document_id, position, requirement, category, severity, status, details, quote, remediation, checked_by)
  select v.workspace_id, v.id, (select coalesce(max(position), 0) from public.juriva_findings where document_id = v.id) + row_number() over (),
    requirement, category, severity, status, details, quote, remediation, p_reader
  from jsonb_populate_recordset(null::public.juriva_findings, p_findings);
  if p_read_for is not null then perform app.happened(v, 'checked', p_details => jsonb_build_object('by', app.person_label(p_reader))); end if;
end $$;
select app.offer('public.juriva_keep_findings(uuid,uuid,jsonb,text[])', 'service_role');

-- The log of a matter, or of a document, says who had a model answer about it, and what they asked.
create or replace function public.juriva_tell_of_answer(p_workspace_id uuid, p_record_id uuid, p_reader uuid, p_asked text) returns void
language plpgsql set search_path = '' as $$
declare v_details constant jsonb := jsonb_build_object('by', app.person_label(p_reader), 'message', left(p_asked, 300));
begin
  perform app.happened(m, 'researched', p_details => v_details) from public.juriva_matters m where id = p_record_id and workspace_id = p_workspace_id;
  perform app.happened(d, 'analysed', p_details => v_details) from public.juriva_documents d where id = p_record_id and workspace_id = p_workspace_id;
end $$;
select app.offer('public.juriva_tell_of_answer(uuid,uuid,uuid,text)', 'service_role');
